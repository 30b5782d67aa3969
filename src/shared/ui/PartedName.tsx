import { partName } from "../core/partName.ts";
import { classNames } from "./classNames.ts";
import "./parted-name.css";

/**
 * A name on one line. Where it doesn't fit, its end stands behind what can be seen of its start. Whatever
 * it is the name of needs it as a label, too: read from its parts, a word that they divide would be two.
 */
export function PartedName({ name, className }: { name: string; className?: string }) {
  const { text, end } = partName(name);
  return (
    <span className={classNames("parted-name", className)} dir="auto">
      <span>{text}</span>
      {end && <span>{end}</span>}
    </span>
  );
}
