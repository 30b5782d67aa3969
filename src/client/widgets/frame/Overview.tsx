import { observer } from "mobx-react-lite";
import type { ReactNode } from "react";
import type { Widget } from "../Widget.ts";
import { WidgetIcon } from "../WidgetIcon.tsx";
import "./overview.css";

type Props = { widget: Widget; children?: ReactNode };

/** Shows the type and the title of a widget that has no data yet. */
export const Overview = observer(function Overview({ widget, children }: Props) {
  return (
    <div className="widget-overview">
      <WidgetIcon widget={widget} />
      <p>{widget.title}</p>
      <div className="widget-overview-note">{children}</div>
    </div>
  );
});
