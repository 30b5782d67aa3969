import { Icon } from "../Icon.tsx";
import "./disclosure-arrow.css";

/** The arrow on a row that opens another page. */
export function DisclosureArrow() {
  return <Icon src="backg.svg" className="leads-on" />;
}
