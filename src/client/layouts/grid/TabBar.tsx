import { type KeyboardEvent, useLayoutEffect, useRef } from "react";
import type { Tab } from "./tabs.ts";

type Props = {
  /** The prefix of the ids that connect each tab with its content. */
  id: string;
  label: string;
  tabs: readonly Tab[];
  active: number;
  isDisabled: boolean;
  onSelect: (position: number) => void;
};

export function TabBar({ id, label, tabs, active, isDisabled, onSelect }: Props) {
  const bar = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: scrolls to the selected tab after each change.
  useLayoutEffect(() => {
    const tab = bar.current?.querySelector<HTMLElement>('[aria-selected="true"]');
    if (!bar.current || !tab) return;
    bar.current.scrollLeft = tab.offsetLeft - (bar.current.clientWidth - tab.offsetWidth) / 2;
  }, [active]);
  const handleKey = ({ key, altKey, metaKey, currentTarget }: KeyboardEvent<HTMLElement>) => {
    // With these keys, the browser goes back or forward.
    if (altKey || metaKey) return;
    const last = tabs.length - 1;
    const next = { ArrowLeft: active - 1, ArrowRight: active + 1, Home: 0, End: last }[key];
    if (next === undefined || !tabs[next]) return;
    onSelect(next);
    currentTarget.querySelectorAll<HTMLElement>('[role="tab"]')[next]?.focus();
  };
  return (
    <div
      ref={bar}
      className="tab-bar"
      role="tablist"
      aria-label={label}
      inert={isDisabled}
      onKeyDown={handleKey}
    >
      {tabs.map(({ title }, position) => (
        <button
          // biome-ignore lint/suspicious/noArrayIndexKey: tabs are identified by their position.
          key={position}
          type="button"
          id={`${id}-tab-${position}`}
          className="tab"
          role="tab"
          aria-selected={position === active}
          aria-controls={`${id}-panel-${position}`}
          tabIndex={position === active ? 0 : -1}
          onClick={() => onSelect(position)}
        >
          {title}
        </button>
      ))}
    </div>
  );
}
