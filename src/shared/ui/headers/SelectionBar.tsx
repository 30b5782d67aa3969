import { type ReactNode, useEffect, useState } from "react";
import { classNames } from "../classNames.ts";
import { IconButton } from "../Icon.tsx";
import { useTexts } from "../TextsContext.tsx";
import { useCloseRequest } from "../useCloseRequest.ts";
import "./standard-header.css";
import "./selection-bar.css";

/** The time after which screen readers know a new element, and announce its changes. */
const ANNOUNCE_DELAY_MS = 100;

type Props = {
  /** The title of the page or widget that contains the selected rows. */
  title?: string | undefined;
  /** With true, the title is only for screen readers. */
  isTitleHidden?: boolean;
  /** The number of selected rows, for example "(3)". */
  count: string;
  backId?: string;
  onBack: () => void;
  className?: string;
  itemId?: string;
  countId?: string;
  /** Shown before the back button. */
  start?: ReactNode;
  /** Buttons for the selected rows. */
  children?: ReactNode;
};

/** Replaces a toolbar while rows are selected. */
export function SelectionBar(props: Props) {
  const {
    title,
    isTitleHidden,
    count,
    backId,
    onBack,
    className,
    itemId,
    countId,
    start,
    children,
  } = props;
  useCloseRequest(onBack);
  // The number is hidden from screen readers at first. They only announce it if it changes in an existing
  // element.
  const [isAnnounced, setAnnounced] = useState(false);
  useEffect(() => {
    const timer = setTimeout(setAnnounced, ANNOUNCE_DELAY_MS, true);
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
        <h1 className={isTitleHidden ? "unseen" : "header-title header-title-long"}>{title}</h1>
      )}
      <span className="selection-bar-count" data-item-id={countId} role="status">
        <span aria-hidden={!isAnnounced}>{count}</span>
      </span>
      {children}
    </header>
  );
}
