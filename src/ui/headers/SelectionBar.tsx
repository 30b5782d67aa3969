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
  /** What is chosen, as "(3)". */
  count: string;
  backId?: string;
  onBack: () => void;
  className?: string;
  /** What can be done with it. */
  children?: ReactNode;
};

/** Takes the place of a toolbar while rows are chosen. */
export function SelectionBar({ title, count, backId, onBack, className, children }: Props) {
  useCloseRequest(onBack);
  return (
    <header className={classNames("standard-header", "selection-bar", className)}>
      <IconButton data-item-id={backId} src="backg.svg" label={useTexts().BACK} onPress={onBack} />
      {title && <h1 className="header-title">{title}</h1>}
      <span className="selection-bar-count" role="status">
        {count}
      </span>
      {children}
    </header>
  );
}
