import { observer } from "mobx-react-lite";
import { useEffect, useMemo, useState } from "react";
import { chartViews } from "../../src/client/chart-widgets/chartViews.tsx";
import { ButtonWidgetView } from "../../src/client/widgets/button/ButtonWidgetView.tsx";
import { CustomViewPane } from "../../src/client/widgets/custom-view/CustomViewPane.tsx";
import { ErrorBoundary } from "../../src/client/widgets/frame/ErrorBoundary.tsx";
import { ContentPane } from "../../src/client/widgets/panes/ContentPane.tsx";
import { ImagePane } from "../../src/client/widgets/panes/ImagePane.tsx";
import { viewOf } from "../../src/client/widgets/viewOf.ts";
import { Widget } from "../../src/client/widgets/Widget.ts";
import type { WidgetViews } from "../../src/client/widgets/widgetViews.ts";
import { Markup } from "../../src/shared/ui/Markup.tsx";
import type { Dashboard } from "../dashboard/Dashboard.ts";
import type { ViewerWidget } from "../dashboard/ViewerWidget.ts";
import { EmbeddedView } from "../EmbeddedView.tsx";
import { chartViewNameOf } from "../services/chartViews.ts";
import type { Viewer } from "../Viewer.ts";
import { makeWidgetHost } from "./makeWidgetHost.ts";
import { useRecord } from "./useRecord.ts";

export type WidgetProps = { widget: ViewerWidget; dashboard: Dashboard; viewer: Viewer };

const contentViews: WidgetViews = {
  ...chartViews,
  content: ContentPane,
  html: ContentPane,
  image: ImagePane,
  button: ButtonWidgetView,
  customView: CustomViewPane,
};

/**
 * Shows the content of a widget. Charts, texts, images and buttons use the components of the phone client.
 */
export const WidgetContent = observer(function WidgetContent(props: WidgetProps) {
  const { widget, viewer } = props;
  const { message, trellisChart } = useRecord(widget.record);
  const { createView, states, containers } = EmbeddedViews;
  if (widget.isGrid) {
    const { record: widgetRecord } = widget;
    const grid = createView(states.GridState, null, createView(containers.GridContainer));
    const view = createView(states.WidgetState, { widgetRecord }, grid);
    return <EmbeddedView className="viewer-grid" view={view} viewer={viewer} />;
  }
  if (typeof message === "string" && message !== "") {
    return <p className="viewer-widget-message">{message}</p>;
  }
  if (trellisChart) {
    const { record: widgetRecord, element: widgetContainer, type } = widget;
    const properties = { widgetRecord, widgetContainer, chartType: chartViewNameOf(type) };
    const view = createView(containers.TrellisChartContainer, properties);
    return <EmbeddedView className="viewer-grid" view={view} viewer={viewer} />;
  }
  return <PhoneContent {...props} />;
});

const PhoneContent = observer(function Drawing({ widget, dashboard, viewer }: WidgetProps) {
  const { record } = widget;
  const [phoneWidget] = useState(() => new Widget(record.values));
  useEffect(() => record.subscribe(() => phoneWidget.merge(record.values)), [record, phoneWidget]);
  const host = useMemo(
    () => makeWidgetHost(widget, dashboard, viewer),
    [widget, dashboard, viewer],
  );
  // The last message of a custom view, such as an error in the script of its designer.
  const { box } = host.messages;
  const content = viewOf(phoneWidget);
  const View = typeof content === "object" ? contentViews[content.view] : undefined;
  if (!View) return <p className="viewer-widget-message">Please open this widget in the app.</p>;
  return (
    <ErrorBoundary data={[record.values]} text={viewer.texts.CHART_ERROR_GENERIC}>
      <View widget={phoneWidget} host={host} />
      {box && (
        <p className="viewer-widget-failure" role="alert">
          <Markup text={`${box.title}: ${box.message}`} />
        </p>
      )}
    </ErrorBoundary>
  );
});
