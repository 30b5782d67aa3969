import { observer } from "mobx-react-lite";
import type { ReactNode } from "react";
import type { Widget } from "../Widget.ts";
import { WidgetIcon } from "../WidgetIcon.tsx";
import "./overview.css";

type Props = { widget: Widget; children?: ReactNode };

/** Says what a widget is about while its data is missing. */
export const Overview = observer(function Overview({ widget, children }: Props) {
  return (
    <div className="widget-overview">
      <WidgetIcon widget={widget} />
      <p>{widget.title}</p>
      <div className="widget-overview-note">{children}</div>
    </div>
  );
});
