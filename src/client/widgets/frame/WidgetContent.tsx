import { observer } from "mobx-react-lite";
import type { ReactNode } from "react";
import { viewOf } from "../viewOf.ts";
import type { Widget } from "../Widget.ts";
import type { WidgetHost } from "../WidgetHost.ts";
import type { WidgetViews } from "../widgetViews.ts";
import { FailureBoundary } from "./FailureBoundary.tsx";
import { Overview } from "./Overview.tsx";

type Props = {
  widget: Widget;
  host: WidgetHost;
  views: WidgetViews;
  /**
   * A note on how the content is coming along: below the widget's name, or at the rim of what else it
   * shows, which is out of date then.
   */
  children?: ReactNode;
};

/** Whatever a widget has to show, by the view that fits it. */
export const WidgetContent = observer(function WidgetContent(props: Props) {
  const { widget, host, views, children } = props;
  const content = viewOf(widget);
  const View = typeof content === "object" ? views[content.view] : undefined;
  if (!View && content !== "message") return <Overview widget={widget}>{children}</Overview>;
  // An answer may bring data that can be drawn again.
  const data = [widget.chart, widget.grid, widget.swapGrid, widget.geoData, widget.properties];
  return (
    <>
      {/* Comes first, as who listens hears the figures at full strength. */}
      <div className="widget-note">{children}</div>
      {View ? (
        <FailureBoundary data={data} text={host.texts.UNEXPECTED_UNKNOWN_ERROR}>
          <View widget={widget} host={host} />
        </FailureBoundary>
      ) : (
        <p className="widget-message" data-item-id="widgetMessage">
          {widget.message}
        </p>
      )}
    </>
  );
});
