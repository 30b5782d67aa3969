import { observer } from "mobx-react-lite";
import type { ReactNode } from "react";
import { viewOf } from "../viewOf.ts";
import type { Widget } from "../Widget.ts";
import type { WidgetHost } from "../WidgetHost.ts";
import type { WidgetViews } from "../widgetViews.ts";
import { ErrorBoundary } from "./ErrorBoundary.tsx";
import { Overview } from "./Overview.tsx";

type Props = {
  widget: Widget;
  host: WidgetHost;
  views: WidgetViews;
  /** The loading dots or the error message of a widget without current figures. */
  children?: ReactNode;
};

export const WidgetContent = observer(function WidgetContent(props: Props) {
  const { widget, host, views, children } = props;
  const content = viewOf(widget);
  const View = typeof content === "object" ? views[content.view] : undefined;
  if (!View && content !== "message") return <Overview widget={widget}>{children}</Overview>;
  // If drawing has failed, `ErrorBoundary` tries again when one of these changes.
  const data = [widget.chart, widget.grid, widget.swapGrid, widget.geoData, widget.properties];
  return (
    <>
      {/* Before the content, so that screen readers say first that the figures are outdated. Other users
         see that they are faded. */}
      <div className="widget-note">{children}</div>
      {View ? (
        <ErrorBoundary data={data} text={host.texts.UNEXPECTED_UNKNOWN_ERROR}>
          <View widget={widget} host={host} />
        </ErrorBoundary>
      ) : (
        <p className="widget-message" data-item-id="widgetMessage">
          {widget.message}
        </p>
      )}
    </>
  );
});
