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
  /** Of one tab. Without them, it is the dashboard's own level. */
  ids?: readonly number[];
};

/** The widgets of one level, on a grid on which they can be moved while the dashboard is edited. */
export const DashboardView = observer(function DashboardView({ dashboard, viewer, ids }: Props) {
  const widgets = dashboard.widgetsIn(ids);
  const { isEditing } = viewer;
  const entries = widgets.map((widget) => ({
    key: widget.key,
    renderable: widget,
    layouts: [widget.place],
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
    // One that is a row lower than its group of tabs fills the tab, and nothing scrolls.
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
