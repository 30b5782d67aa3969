import { type ReactNode, useEffect, useState } from "react";
import { classNames } from "../classNames.ts";
import { IconButton } from "../Icon.tsx";
import { useTexts } from "../TextsContext.tsx";
import { useCloseRequest } from "../useCloseRequest.ts";
import "./standard-header.css";
import "./selection-bar.css";

/** By then, browsers have told screen readers of it. */
const REGION_MS = 100;

type Props = {
  /** What the chosen things belong to. */
  title?: string | undefined;
  /** Only screen readers say the title: one sees where one is. */
  hidesTitle?: boolean;
  /** What is chosen, as "(3)". */
  count: string;
  backId?: string;
  onBack: () => void;
  className?: string;
  itemId?: string;
  countId?: string;
  /** Stands before the way back. */
  start?: ReactNode;
  /** What can be done with it. */
  children?: ReactNode;
};

/** Takes the place of a toolbar while rows are chosen. */
export function SelectionBar(props: Props) {
  const { title, hidesTitle, count, backId, onBack, className, itemId, countId, start, children } =
    props;
  useCloseRequest(onBack);
  // A screen reader only speaks of changes in a region that was there before.
  const [isKnown, setKnown] = useState(false);
  useEffect(() => {
    const timer = setTimeout(setKnown, REGION_MS, true);
    return () => clearTimeout(timer);
  }, []);
  return (
    <header
      className={classNames("standard-header", "selection-bar", className)}
      data-item-id={itemId}
    >
      {start}
      <IconButton data-item-id={backId} src="backg.svg" label={useTexts().BACK} onPress={onBack} />
      {title && (
        <h1 className={hidesTitle ? "unseen" : "header-title header-title-long"}>{title}</h1>
      )}
      <span className="selection-bar-count" data-item-id={countId} role="status">
        <span aria-hidden={!isKnown}>{count}</span>
      </span>
      {children}
    </header>
  );
}
