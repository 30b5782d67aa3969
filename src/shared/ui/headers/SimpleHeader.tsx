import type { ReactNode } from "react";
import { classNames } from "../classNames.ts";
import { useBackAction } from "../panel/panelPage.ts";
import { BackButton } from "./BackButton.tsx";
import "./standard-header.css";

type Props = {
  title: string;
  /** Whether the title is a path of folders, whose end must be visible. */
  isPath?: boolean;
  /** What the back icon does. See `useBackAction`. */
  onBack?: (() => void) | null | undefined;
  /** Buttons after the title. */
  children?: ReactNode;
};

/** The bar at the top of a panel or dialog. */
export function SimpleHeader({ title, isPath = false, children, ...props }: Props) {
  const onBack = useBackAction(props.onBack);
  return (
    <header className="standard-header">
      {onBack && <BackButton itemId="simpleHeaderBackBtn" onPress={onBack} />}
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
