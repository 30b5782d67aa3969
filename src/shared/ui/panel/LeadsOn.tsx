import { Icon } from "../Icon.tsx";
import "./leads-on.css";

/** The arrow of a line that leads to a page. */
export function LeadsOn() {
  return <Icon src="backg.svg" className="leads-on" />;
}
