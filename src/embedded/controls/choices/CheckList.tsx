import { type Ref, useImperativeHandle, useRef, useState } from "react";
import { useOneStop } from "../../../shared/ui/choices/useOneStop.ts";
import { classNames } from "../../../shared/ui/classNames.ts";
import { Checkbox } from "./Checkbox.tsx";
import "./check-list.css";

export interface CheckItem {
  readonly id: number | string;
  readonly text: string;
  /** Whether it begins checked. */
  readonly checked?: boolean | undefined;
  /** The item under which it stands. */
  readonly parentId?: number | string | undefined;
}

export interface CheckListHandle {
  selectAll(): void;
  deselectAll(): void;
}

type Props<Item extends CheckItem> = {
  items: readonly Item[];
  /** Names the list. */
  label: string;
  className?: string | undefined;
  /** Gets the caller's records of all that are checked now. */
  onChange: (checked: readonly Item[]) => void;
  ref?: Ref<CheckListHandle>;
};

/** Any number of items, which can stand under others. Other items begin anew. */
export function CheckList<Item extends CheckItem>(props: Props<Item>) {
  const { items, label, className, onChange, ref } = props;
  const list = useRef<HTMLUListElement>(null);
  const oneStop = useOneStop(list, ".check-list-row");
  const [state, setState] = useState(() => startWith(items));
  const { checked } = state.items === items ? state : startWith(items);

  const check = (isChecked: (item: Item) => boolean) => {
    const next = items.filter(isChecked);
    setState({ items, checked: idsOf(next) });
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
      {...oneStop}
    >
      {inOrder(items).map((item) => (
        <li
          key={item.id}
          className={classNames("check-list-row", item.parentId !== undefined && "is-child")}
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

function startWith(items: readonly CheckItem[]) {
  return { items, checked: idsOf(items.filter(({ checked }) => checked)) };
}

function idsOf(items: readonly CheckItem[]): ReadonlySet<CheckItem["id"]> {
  return new Set(items.map(({ id }) => id));
}

/** Each item with those that stand under it, one level deep. */
function inOrder<Item extends CheckItem>(items: readonly Item[]): readonly Item[] {
  const ids = idsOf(items);
  const isTop = ({ parentId }: Item) => parentId === undefined || !ids.has(parentId);
  return items
    .filter(isTop)
    .flatMap((top) => [top, ...items.filter((item) => !isTop(item) && item.parentId === top.id)]);
}
