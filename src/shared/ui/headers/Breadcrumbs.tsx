import { Fragment, useLayoutEffect, useRef } from "react";
import type { PressHandler } from "../Button.tsx";
import { classNames } from "../classNames.ts";
import "./breadcrumbs.css";

export type BreadcrumbItem = {
  readonly id: string;
  readonly text: string;
  /** Whether the content below shows this step. */
  readonly isCurrent?: boolean;
  /** Whether the menu or card of this item is open. */
  readonly isOpen?: boolean;
  readonly isTextOnly?: boolean;
  readonly isDisabled?: boolean;
  /** Shown between this item and the previous one. By default, this is an arrow. */
  readonly separator?: string;
  /** Whether the end of the text can be cut off if there is too little room. */
  readonly canShorten?: boolean;
  readonly tooltip?: string | undefined;
  readonly className?: string;
};

type Props = {
  label: string;
  itemId?: string;
  items: readonly BreadcrumbItem[];
  onPress: (item: BreadcrumbItem, ...press: Parameters<PressHandler>) => void;
};

/** Shows the steps that led to the content below. The last one is always visible. */
export function Breadcrumbs({ label, itemId, items, onPress }: Props) {
  const navRef = useRef<HTMLElement>(null);
  const lastId = items.at(-1)?.id;
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs when there is another last item.
  useLayoutEffect(() => {
    navRef.current?.scrollTo({ left: navRef.current.scrollWidth });
  }, [items.length, lastId]);
  return (
    <nav ref={navRef} className="path" aria-label={label} data-item-id={itemId}>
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

function Item({ item, onPress }: { item: BreadcrumbItem; onPress: Props["onPress"] }) {
  const { id, isCurrent = false, isTextOnly, isOpen = false, text, tooltip } = item;
  const className = classNames(item.canShorten && "path-item-short", item.className);
  const common = {
    "data-item-id": id,
    "aria-current": isCurrent || undefined,
    title: tooltip,
    // The writing direction of a name must not change the order of the items.
    children: <bdi>{item.canShorten ? <ShortenableText text={text} /> : text}</bdi>,
  };
  if (isTextOnly) {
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

/** If there is too little room, the text is cut off, but never its first word. */
function ShortenableText({ text }: { text: string }) {
  const [first = ""] = text.split(" ", 1);
  return (
    <>
      <span className="path-item-word">{first}</span>
      {text.slice(first.length)}
    </>
  );
}
