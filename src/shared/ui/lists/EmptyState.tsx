import type { ReactElement, ReactNode } from "react";
import { Icon } from "../Icon.tsx";
import { Markup } from "../Markup.tsx";
import "./empty-state.css";

type Props = {
  icon: string;
  /** May hold the simple markup of a server's own words. */
  text: string | ReactElement;
  /** What one can do about it. */
  children?: ReactNode;
};

/** Stands where there is nothing to show yet. */
export function EmptyState({ icon, text, children }: Props) {
  return (
    <div className="empty-state">
      <Icon src={icon} />
      <p>{typeof text === "string" ? <Markup text={text} /> : text}</p>
      {children}
    </div>
  );
}
