import { type Ref, useImperativeHandle, useRef, useState } from "react";
import { useRovingTabIndex } from "../../../shared/ui/choices/useRovingTabIndex.ts";
import { classNames } from "../../../shared/ui/classNames.ts";
import { Checkbox } from "./Checkbox.tsx";
import "./check-list.css";

export interface CheckItem {
  readonly id: number | string;
  readonly text: string;
  /** Whether the item is checked at first. */
  readonly checked?: boolean | undefined;
  /** The id of the item below which this one is indented. */
  readonly parentId?: number | string | undefined;
}

export interface CheckListHandle {
  selectAll(): void;
  deselectAll(): void;
}

type Props<Item extends CheckItem> = {
  items: readonly Item[];
  /** The name of the list for screen readers. */
  label: string;
  className?: string | undefined;
  /** Called with the checked items, which are the same objects as in `items`. */
  onChange: (checked: readonly Item[]) => void;
  ref?: Ref<CheckListHandle>;
};

const EDGE_PX = 4;
const INDENT_PX = 20;

/**
 * A list of checkboxes, which may be a tree. If the ids of the items change, all checkboxes return to their
 * initial state.
 */
export function CheckList<Item extends CheckItem>(props: Props<Item>) {
  const { items, label, className, onChange, ref } = props;
  const list = useRef<HTMLUListElement>(null);
  const rovingTabIndex = useRovingTabIndex(list, ".check-list-row");
  const [state, setState] = useState(() => makeInitialState(items));
  const { checked } = hasSameIds(state.items, items) ? state : makeInitialState(items);

  const check = (isChecked: (item: Item) => boolean) => {
    const next = items.filter(isChecked);
    setState({ items, checked: collectIds(next) });
    onChange(next);
  };
  useImperativeHandle(ref, () => ({
    selectAll: () => check(() => true),
    deselectAll: () => check(() => false),
  }));

  const hasTree = items.some(({ parentId }) => parentId !== undefined);
  return (
    <ul
      ref={list}
      className={classNames("orvane-checklist", hasTree && "has-tree", className)}
      aria-label={label}
      {...rovingTabIndex}
    >
      {flattenTree(items).map(({ item, level }) => (
        <li
          key={item.id}
          className="check-list-row"
          style={{ paddingInlineStart: EDGE_PX + level * INDENT_PX }}
        >
          <Checkbox
            label={item.text}
            checked={checked.has(item.id)}
            onChange={() => check(({ id }) => checked.has(id) !== (id === item.id))}
          />
        </li>
      ))}
    </ul>
  );
}

function hasSameIds(one: readonly CheckItem[], other: readonly CheckItem[]): boolean {
  return one.length === other.length && one.every(({ id }, index) => id === other[index]?.id);
}

function makeInitialState(items: readonly CheckItem[]) {
  return { items, checked: collectIds(items.filter(({ checked }) => checked)) };
}

function collectIds(items: readonly CheckItem[]): ReadonlySet<CheckItem["id"]> {
  return new Set(items.map(({ id }) => id));
}

/** Lists each item before its children, with its level in the tree. */
function flattenTree<Item extends CheckItem>(items: readonly Item[]) {
  const ids = collectIds(items);
  const isTop = ({ parentId }: Item) => parentId === undefined || !ids.has(parentId);
  const withChildren = (item: Item, level: number): readonly { item: Item; level: number }[] => [
    { item, level },
    ...items
      .filter((child) => !isTop(child) && child.parentId === item.id)
      .flatMap((child) => withChildren(child, level + 1)),
  ];
  return items.filter(isTop).flatMap((item) => withChildren(item, 0));
}
