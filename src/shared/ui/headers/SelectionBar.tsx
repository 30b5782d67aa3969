import type { ReactNode } from "react";
import { classNames } from "../classNames.ts";
import { IconButton } from "../Icon.tsx";
import { useTexts } from "../TextsContext.tsx";
import { useCloseRequest } from "../useCloseRequest.ts";
import "./standard-header.css";
import "./selection-bar.css";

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
        {count}
      </span>
      {children}
    </header>
  );
}
