import type { ReactNode } from "react";
import { IconButton } from "../Icon.tsx";
import { useTexts } from "../TextsContext.tsx";
import "./standard-header.css";

type Props = {
  title: string;
  /** Without it there is no way back to show. */
  onBack?: (() => void) | undefined;
  /** Buttons after the title. */
  children?: ReactNode;
};

/** The bar at the top of a panel or dialog. */
export function SimpleHeader({ title, onBack, children }: Props) {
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
      <h2 tabIndex={-1} className="header-title header-title-long" data-item-id="simpleHeaderTitle">
        {title}
      </h2>
      {children}
    </header>
  );
}
