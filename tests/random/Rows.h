// Rows whose members may have settings of their own. These remain when the first member changes, which all others
// otherwise follow.
#pragma once

#include "RandomStory.h"
#include "RoomItems.h"

struct Motion;

struct RowState {
    enum Setting { Value, Type, Phase, Height };
    struct Member {
        RoomItem item;
        int place = 0;               // the number of steps from the first member; there are gaps after deletions
        std::set<Setting> own = {};  // that were made on this member only
    };
    struct Row {
        std::vector<Member> members;
        Trf step;

        // Changes a member, and those that follow it if it is the first one.
        void set(int member, Setting setting, const std::function<void(RoomItem*)>& change);
        void setCount(int count);
        void remove(int member);
        void transform(const Trf& trf);
    };

    std::vector<double> levels;
    Room walls;                       // outside the rows
    std::map<std::string, Row> rows;  // by the names of their elements

    bool isPossible() const;
    Findings expect() const;
    static Findings look(const Site& site);
    static std::map<ElementId, std::string> listNames(const Site& site);
};
using RowChange = RandomStory<RowState>::Change;
