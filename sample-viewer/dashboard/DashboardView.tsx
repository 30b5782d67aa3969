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
  const entries = widgets.map(({ key, title, element, place, tabs }) => ({
    key,
    title,
    renderable: element,
    layouts: [place],
    isDraggable: isEditing,
    isResizable: isEditing,
    canBePlacedInTabGroup: tabs.length === 0,
    draggableHandle: ".viewer-widget-head",
  }));
  const drawTab = (inTab: readonly number[]) => (
    <DashboardView dashboard={dashboard} viewer={viewer} ids={inTab} />
  );
  const properties = {
    breakpointConfigs: dashboard.breakpointConfigs,
    widgets: entries,
    isRoot: !ids,
    // A moved widget pushes others aside.
    rules: { overlappingWidgets: false, preventCollision: false },
  };
  return (
    <div className="dynamic-view">
      <EmbeddedView
        className="dynamic-wrapper"
        name="containers.DynamicLayout"
        properties={properties}
        viewer={viewer}
      />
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
