import { observer } from "mobx-react-lite";
import { LayoutView } from "../layouts/LayoutView.tsx";
import type { WidgetViews } from "../widgets/widgetViews.ts";
import { backgroundOf } from "./background.ts";
import type { Dashboards } from "./Dashboards.ts";
import "./dashboard-page.css";

type Props = { dashboards: Dashboards; views: WidgetViews };

/** The open dashboard. */
export const DashboardPage = observer(function DashboardPage({ dashboards, views }: Props) {
  const dashboard = dashboards.current;
  if (!dashboard) return null;
  const { description, layout } = dashboard;
  const header = description.layout?.header?.trim();
  return (
    <div className="dashboard-layout" style={backgroundOf(description)}>
      {header && (
        <h2 className="wizard-title" data-item-id="dashboardTitle">
          {header}
        </h2>
      )}
      <LayoutView layout={layout} host={dashboard} views={views} />
    </div>
  );
});
