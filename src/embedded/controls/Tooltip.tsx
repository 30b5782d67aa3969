import { type ReactNode, useId } from "react";
import "./tooltip.css";

type Props = { text: string; children: ReactNode };

/** Shows an explanation while the pointer or the focus is on its content. */
export function Tooltip({ text, children }: Props) {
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
