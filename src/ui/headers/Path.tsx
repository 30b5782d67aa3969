import { Fragment, useLayoutEffect, useRef } from "react";
import type { PressHandler } from "../Button.tsx";
import "./path.css";

export type PathItem = {
  readonly id: string;
  readonly text: string;
  /** The level that shows now. */
  readonly isCurrent?: boolean;
  /** Its menu or card is open. */
  readonly isOpen?: boolean;
};

type Props = {
  label: string;
  items: readonly PathItem[];
  onPress: (item: PathItem, ...press: Parameters<PressHandler>) => void;
};

/** How one came to what shows below. Its end is in view. */
export function Path({ label, items, onPress }: Props) {
  const line = useRef<HTMLElement>(null);
  const last = items.at(-1)?.id;
  // biome-ignore lint/correctness/useExhaustiveDependencies: another end is to be shown.
  useLayoutEffect(() => {
    line.current?.scrollTo({ left: line.current.scrollWidth });
  }, [items.length, last]);
  return (
    <nav ref={line} className="path" aria-label={label}>
      {items.map((item, index) => (
        <Fragment key={item.id}>
          {index > 0 && (
            <span className="path-step" aria-hidden="true">
              ❯
            </span>
          )}
          <button
            type="button"
            className="path-item"
            data-item-id={item.id}
            aria-haspopup="dialog"
            aria-expanded={item.isOpen ?? false}
            aria-current={item.isCurrent || undefined}
            onClick={(event) => onPress(item, event)}
          >
            {item.text}
          </button>
        </Fragment>
      ))}
    </nav>
  );
}
