import { type ReactNode, useId } from "react";
import "./tip.css";

type Props = { text: string; children: ReactNode };

/** Explains its content to whoever points at it or has the focus in it. */
export function Tip({ text, children }: Props) {
  const id = useId();
  return (
    <span className="tooltip-container" aria-describedby={id}>
      {children}
      <span id={id} className="floating-tooltip" role="tooltip">
        {text}
      </span>
    </span>
  );
}
