import { splitName } from "../core/splitName.ts";
import { classNames } from "./classNames.ts";
import "./truncated-name.css";

/**
 * A name on one line. If there is too little room, its first part is shortened, so that its end stays
 * visible. The element with the name also needs it as a label. Otherwise, screen readers could read a word
 * that is split between both parts as two words.
 */
export function TruncatedName({ name, className }: { name: string; className?: string }) {
  const { text, end } = splitName(name);
  return (
    <span className={classNames("parted-name", className)} dir="auto">
      <span>{text}</span>
      {end && <span>{end}</span>}
    </span>
  );
}
