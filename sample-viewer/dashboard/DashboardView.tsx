import { observer } from "mobx-react-lite";
import { createPortal } from "react-dom";
import { EmbeddedView } from "../EmbeddedView.tsx";
import type { Viewer } from "../Viewer.ts";
import { TabGroup } from "../widgets/TabGroup.tsx";
import { WidgetContent } from "../widgets/WidgetContent.tsx";
import { WidgetFrame } from "../widgets/WidgetFrame.tsx";
import type { Dashboard } from "./Dashboard.ts";
import "./dashboard.css";

type Props = {
  dashboard: Dashboard;
  viewer: Viewer;
  /** The ids of the widgets in a tab. By default, shows all widgets that are not in a tab. */
  ids?: readonly number[];
};

/** The widgets of the dashboard or of a tab, on a grid. In edit mode, users can move them. */
export const DashboardView = observer(function DashboardView({ dashboard, viewer, ids }: Props) {
  const widgets = dashboard.listGridWidgets(ids);
  const { isEditing } = viewer;
  const entries = widgets.map((widget) => ({
    key: widget.key,
    renderable: widget,
    layouts: [widget.layout],
    isDraggable: isEditing,
    isResizable: isEditing,
    draggableHandle: ".viewer-widget-head",
  }));
  const drawTab = (inTab: readonly number[]) => (
    <DashboardView dashboard={dashboard} viewer={viewer} ids={inTab} />
  );
  const { createView, containers } = EmbeddedViews;
  const grid = createView(containers.DynamicLayout, {
    ...dashboard.gridSettings,
    // With this padding, a widget that has one row less than its group of tabs fills the tab exactly. Then
    // nothing scrolls.
    ...(ids && { containerPadding: { desktop: [8, 4] } }),
    widgets: entries,
    levelDetails: { level: ids ? 2 : 1 },
  });
  return (
    <div className="dynamic-view">
      <EmbeddedView className="dynamic-wrapper" view={grid} viewer={viewer} />
      {widgets.map((widget) =>
        createPortal(
          <WidgetFrame widget={widget} dashboard={dashboard} viewer={viewer}>
            {widget.tabs.length > 0 ? (
              <TabGroup widget={widget} drawTab={drawTab} />
            ) : (
              <WidgetContent widget={widget} dashboard={dashboard} viewer={viewer} />
            )}
          </WidgetFrame>,
          widget.element,
          widget.key,
        ),
      )}
    </div>
  );
});
