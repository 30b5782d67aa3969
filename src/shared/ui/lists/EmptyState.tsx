import type { ReactNode } from "react";
import { Icon } from "../Icon.tsx";
import "./empty-state.css";

type Props = {
  icon: string;
  text: ReactNode;
  /** What one can do about it. */
  children?: ReactNode;
};

/** Stands where there is nothing to show yet. */
export function EmptyState({ icon, text, children }: Props) {
  return (
    <div className="empty-state">
      <Icon src={icon} />
      <p>{text}</p>
      {children}
    </div>
  );
}
