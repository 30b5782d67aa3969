import type { ReactElement, ReactNode } from "react";
import { Icon } from "../Icon.tsx";
import { Markup } from "../Markup.tsx";
import "./empty-state.css";

type Props = {
  icon: string;
  /** May contain simple markup from the server. */
  text: string | ReactElement;
  /** Buttons, for example to load the list again. */
  children?: ReactNode;
};

/** Shown when there is nothing to list yet. */
export function EmptyState({ icon, text, children }: Props) {
  return (
    <div className="empty-state">
      <Icon src={icon} />
      <p>{typeof text === "string" ? <Markup text={text} /> : text}</p>
      {children}
    </div>
  );
}
