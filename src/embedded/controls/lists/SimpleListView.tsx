import { type ReactNode, useRef } from "react";
import { toList } from "../../../shared/core/json.ts";
import { useRovingTabIndex } from "../../../shared/ui/choices/useRovingTabIndex.ts";
import { classNames } from "../../../shared/ui/classNames.ts";
import "./simple-list-view.css";

type Props<Item> = {
  /** Anything but an array counts as an empty list. */
  items: readonly Item[] | undefined;
  /** The name of the list for screen readers. */
  label: string;
  className?: string | undefined;
  cellRenderer: (item: Item, index: number) => ReactNode;
};

/** A list whose rows are drawn by the caller. */
export function SimpleListView<Item>({ items, label, className, cellRenderer }: Props<Item>) {
  const list = useRef<HTMLUListElement>(null);
  const rovingTabIndex = useRovingTabIndex(list, ".simple-list-row");
  return (
    <ul
      ref={list}
      className={classNames("simple-list-view", className)}
      aria-label={label}
      {...rovingTabIndex}
    >
      {toList<Item>(items).map((item, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: rows are identified by their position.
        <li key={index} className="simple-list-row">
          {cellRenderer(item, index)}
        </li>
      ))}
    </ul>
  );
}
