import { splitForTruncation } from "../core/splitForTruncation.ts";
import { classNames } from "./classNames.ts";
import "./truncated-name.css";

/**
 * A name on one line. If there is too little room, its middle is left out. The element around it needs the
 * name as its `aria-label`, because screen readers may read the two parts of a word as two words.
 */
export function TruncatedName({ name, className }: { name: string; className?: string }) {
  const { text, end } = splitForTruncation(name);
  return (
    <span className={classNames("parted-name", className)} dir="auto">
      <span>{text}</span>
      {end && <span>{end}</span>}
    </span>
  );
}
