import { partName } from "../core/partName.ts";
import "./parted-name.css";

/**
 * A name on one line. Where it doesn't fit, its end stands behind what can be seen of its start. Whatever it is
 * the name of has it as its label, too: nobody is to hear the parts one by one.
 */
export function PartedName({ name }: { name: string }) {
  const { text, end } = partName(name);
  return (
    <span className="parted-name" dir="auto" data-name={name} aria-hidden>
      <span>
        <span>{text}</span>
        <span>{end}</span>
      </span>
    </span>
  );
}
