import { observer } from "mobx-react-lite";
import type { DashboardDescription } from "../../src/client/dashboard/DashboardResponse.ts";
import { pageBackgroundStyleOf } from "../../src/client/dashboard/page/pageBackground.ts";
import { backgroundImageCssOf } from "../../src/client/layouts/grid/backgroundStyles.ts";
import type { Viewer } from "../Viewer.ts";
import { useRecord } from "../widgets/useRecord.ts";
import type { Dashboard } from "./Dashboard.ts";
import { DashboardView } from "./DashboardView.tsx";

type Props = { dashboard: Dashboard; viewer: Viewer; isBlocked: boolean };

/** The open dashboard, with its title and background. */
export const DashboardPage = observer(function DashboardPage(props: Props) {
  const { dashboard, viewer, isBlocked } = props;
  const description: DashboardDescription = useRecord(dashboard.record);
  const { layout, preferences } = description;
  const { color, ...background } = pageBackgroundStyleOf(description);
  const backgroundImage = backgroundImageCssOf(
    preferences?.dashboardBackgroundImage,
    viewer.server.addressOf("..").replace(/\/$/, ""),
  );
  const heading = String(layout?.header ?? "").trim();
  return (
    <div className="viewer-dashboard" inert={isBlocked} style={{ ...background, backgroundImage }}>
      {heading && (
        <h1 className="viewer-heading" style={{ color }}>
          {heading}
        </h1>
      )}
      {dashboard.widgets.length === 0 && (
        <p className="viewer-empty">
          Nothing stands here yet. Press Ctrl and K to build a widget or to open another dashboard.
        </p>
      )}
      <DashboardView key={dashboard.sid} dashboard={dashboard} viewer={viewer} />
    </div>
  );
});
