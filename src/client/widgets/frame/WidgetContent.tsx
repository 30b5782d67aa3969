import { observer } from "mobx-react-lite";
import type { ReactNode } from "react";
import { viewOf } from "../viewOf.ts";
import type { Widget } from "../Widget.ts";
import type { WidgetHost } from "../WidgetHost.ts";
import type { WidgetViews } from "../widgetViews.ts";
import { ContentFailure } from "./ContentFailure.tsx";
import { Overview } from "./Overview.tsx";

type Props = {
  widget: Widget;
  host: WidgetHost;
  views: WidgetViews;
  /** A note on the content: below the widget's name, or at the rim of what else it shows. */
  children?: ReactNode;
};

/** Whatever a widget has to show, by the view that fits it. */
export const WidgetContent = observer(function WidgetContent(props: Props) {
  const { widget, host, views, children } = props;
  const content = viewOf(widget);
  if (content === "message") return <p className="widget-message">{widget.message}</p>;
  const View = content !== "overview" && views[content.view];
  if (!View) return <Overview widget={widget}>{children}</Overview>;
  // An answer may bring data that can be drawn again.
  const data = [widget.chart, widget.grid, widget.swapGrid, widget.geoData, widget.properties];
  return (
    <>
      <ContentFailure data={data} text={host.texts.UNEXPECTED_UNKNOWN_ERROR}>
        <View widget={widget} host={host} />
      </ContentFailure>
      <div className="widget-note">{children}</div>
    </>
  );
});
