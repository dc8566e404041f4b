// What is costly to make and wanted again in the next frame: laid-out texts, masks of shapes, scaled pictures.
// Two halves: when the newer is full the older is dropped and the newer takes its place; what is used moves back.
// One thread each. A value carries its own `bytes`.
// While nobody is there, what was not asked for between two looks goes.
#pragma once
#include <functional>
#include <unordered_map>
#include <utility>
#include <vector>

// The looks at all that the calling thread keeps. Only the interface thread takes them: what others keep ends with
// them.
inline std::vector<std::function<void()>>& qv_looksAtKept() {
    thread_local std::vector<std::function<void()>> all;
    return all;
}

template <typename Map>
class QvKept {
public:
    QvKept(size_t maxCount, size_t maxBytes) : maxCount_(maxCount), maxBytes_(maxBytes) {
        qv_looksAtKept().push_back([this] { dropOlder(); });
    }
    QvKept(const QvKept&) = delete;

    // Both results stay valid until the second call after this one.
    template <typename Key>
    typename Map::mapped_type* find(const Key& key) {
        if (auto it = newer_.find(key); it != newer_.end()) return &it->second;
        auto it = older_.find(key);
        if (it == older_.end()) return nullptr;
        auto node = older_.extract(it);
        makeRoom();
        bytes_ += node.mapped().bytes;
        return &newer_.insert(std::move(node)).position->second;
    }
    template <typename Key>
    typename Map::mapped_type& add(const Key& key) {
        makeRoom();
        return newer_.try_emplace(typename Map::key_type(key)).first->second;
    }
    void grew(typename Map::mapped_type& value, size_t bytes) {
        value.bytes += bytes;
        bytes_ += bytes;
    }
    template <typename Test>
    void eraseIf(Test test) {
        std::erase_if(newer_, test);
        std::erase_if(older_, test);
    }

private:
    void makeRoom() {
        if (newer_.size() >= maxCount_ || bytes_ >= maxBytes_) dropOlder();
    }
    void dropOlder() {
        older_ = std::move(newer_);
        newer_ = Map();
        bytes_ = 0;
    }
    Map newer_, older_;
    size_t maxCount_, maxBytes_, bytes_ = 0;
};
