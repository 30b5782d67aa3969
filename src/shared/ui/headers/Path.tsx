import { Fragment, useLayoutEffect, useRef } from "react";
import type { PressHandler } from "../Button.tsx";
import { classNames } from "../classNames.ts";
import "./path.css";

export type PathItem = {
  readonly id: string;
  readonly text: string;
  /** The level that shows now. */
  readonly isCurrent?: boolean;
  /** Its menu or card is open. */
  readonly isOpen?: boolean;
  /** It is only text. */
  readonly isFixed?: boolean;
  /** It can't be tapped for the moment. */
  readonly isDisabled?: boolean;
  /** Stands between it and the item before; an arrow unless given. */
  readonly separator?: string;
  /** Where the line is too short for all, the end of its text gives way. */
  readonly canShorten?: boolean;
  readonly tooltip?: string | undefined;
  readonly className?: string;
};

type Props = {
  label: string;
  itemId?: string;
  items: readonly PathItem[];
  onPress: (item: PathItem, ...press: Parameters<PressHandler>) => void;
};

/** How one came to what shows below. Its end is in view. */
export function Path({ label, itemId, items, onPress }: Props) {
  const line = useRef<HTMLElement>(null);
  const last = items.at(-1)?.id;
  // biome-ignore lint/correctness/useExhaustiveDependencies: another end is to be shown.
  useLayoutEffect(() => {
    line.current?.scrollTo({ left: line.current.scrollWidth });
  }, [items.length, last]);
  return (
    <nav ref={line} className="path" aria-label={label} data-item-id={itemId}>
      {items.map((item, index) => (
        <Fragment key={item.id}>
          {index > 0 && (
            <span className="path-step" aria-hidden="true">
              {item.separator ?? "❯"}
            </span>
          )}
          <Item item={item} onPress={onPress} />
        </Fragment>
      ))}
    </nav>
  );
}

function Item({ item, onPress }: { item: PathItem; onPress: Props["onPress"] }) {
  const { id, isCurrent = false, isFixed, isOpen = false, text, tooltip } = item;
  const className = classNames(item.canShorten && "path-item-short", item.className);
  const common = {
    "data-item-id": id,
    "aria-current": isCurrent || undefined,
    title: tooltip,
    // A name's own direction of writing changes nothing of the order of the items.
    children: <bdi>{item.canShorten ? <ShortText text={text} /> : text}</bdi>,
  };
  if (isFixed) {
    return <span className={classNames("path-item path-item-fixed", className)} {...common} />;
  }
  return (
    <button
      type="button"
      className={classNames("path-item", className)}
      aria-haspopup="dialog"
      aria-expanded={isOpen}
      disabled={item.isDisabled}
      onClick={(event) => onPress(item, event)}
      {...common}
    />
  );
}

/** Only its first word stays whole. All others end where the room does. */
function ShortText({ text }: { text: string }) {
  const [first = ""] = text.split(" ", 1);
  return (
    <>
      <span className="path-item-word">{first}</span>
      {text.slice(first.length)}
    </>
  );
}
