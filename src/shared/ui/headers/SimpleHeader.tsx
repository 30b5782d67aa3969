import type { ReactNode } from "react";
import { classNames } from "../classNames.ts";
import { IconButton } from "../Icon.tsx";
import { useTexts } from "../TextsContext.tsx";
import "./standard-header.css";

type Props = {
  title: string;
  /** The title is a way through folders, of which the end matters most. */
  isPath?: boolean;
  /** Without it there is no way back to show. */
  onBack?: (() => void) | undefined;
  /** Buttons after the title. */
  children?: ReactNode;
};

/** The bar at the top of a panel or dialog. */
export function SimpleHeader({ title, isPath = false, onBack, children }: Props) {
  const texts = useTexts();
  return (
    <header className="standard-header">
      {onBack && (
        <IconButton
          className="back-button"
          data-item-id="simpleHeaderBackBtn"
          src="backg.svg"
          label={texts.BACK}
          onPress={onBack}
        />
      )}
      <h2
        tabIndex={-1}
        className={classNames("header-title", isPath ? "header-title-path" : "header-title-long")}
        data-item-id="simpleHeaderTitle"
      >
        {isPath ? <bdi dir="ltr">{title}</bdi> : title}
      </h2>
      {children}
    </header>
  );
}
