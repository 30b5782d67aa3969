import { observer } from "mobx-react-lite";
import { classNames } from "../../../shared/ui/classNames.ts";
import { IconButton } from "../../../shared/ui/Icon.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import type { Filter } from "../../widgets/Filter.ts";
import type { FilterLocks } from "./FilterLocks.ts";
import "./global-filters.css";

/** The button that locks or unlocks all filters in the list. */
export const LockAllRow = observer(function LockAllRow({ locks }: { locks: FilterLocks }) {
  const texts = useTexts();
  return (
    <div className="filter-global-lock-container" data-item-id="globalFilterBatchToggleContainer">
      <Padlock
        itemId="globalFilterToggleBtn"
        label={texts.GLOBAL_FILTER}
        isLocked={locks.isAnyLocked}
        onPress={locks.toggleAllLocks}
      />
      <span>{texts.GLOBAL_FILTER}</span>
    </div>
  );
});

type FilterLockProps = { locks: FilterLocks; filter: Filter; name: string };

export const FilterLock = observer(function FilterLock({ locks, filter, name }: FilterLockProps) {
  const texts = useTexts();
  // An empty space in place of the padlock keeps the names of all filters aligned.
  if (!locks.canLock(filter)) return <span className="icon-spacer" />;
  return (
    <Padlock
      label={`${texts.GLOBAL_FILTER}: ${name}`}
      isLocked={locks.isLocked(filter)}
      onPress={() => locks.toggleLock(filter)}
    />
  );
});

type PadlockProps = {
  label: string;
  isLocked: boolean;
  onPress: () => Promise<void>;
  itemId?: string;
};

function Padlock({ label, isLocked, onPress, itemId }: PadlockProps) {
  return (
    <IconButton
      src={isLocked ? "lock.svg" : "unlock.svg"}
      label={label}
      aria-pressed={isLocked}
      data-item-id={itemId}
      className={classNames("lockable-filter", isLocked && "lockable-filter-locked")}
      onPress={() => void onPress()}
    />
  );
}
