import { Icon } from "../Icon.tsx";
import "./leads-on.css";

/** The arrow on a line that opens another page. */
export function LeadsOn() {
  return <Icon src="backg.svg" className="leads-on" />;
}
