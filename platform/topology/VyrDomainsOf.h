#pragma once

// The domains of a body or a cell in their order; none for null. What the loop adds comes, too:
//
//   for (VyrDomain* const domain : VyrDomainsOf(body)) count += domain->GetNbCells();
template <class Holder>
class VyrDomainsOf {
public:
  explicit VyrDomainsOf(const Holder* holder) : holder_(holder) {}

  struct End {};
  class Iterator {
  public:
    explicit Iterator(const Holder* holder) : holder_(holder) {}
    auto* operator*() const { return holder_->GetDomain(position_); }
    Iterator& operator++() {
      ++position_;
      return *this;
    }
    bool operator==(End) const { return !holder_ || position_ > holder_->GetNbDomains(); }

  private:
    const Holder* holder_;
    int position_ = 1;
  };
  Iterator begin() const { return Iterator(holder_); }
  End end() const { return {}; }

private:
  const Holder* holder_;
};
