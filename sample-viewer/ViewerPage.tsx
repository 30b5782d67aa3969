import { observer } from "mobx-react-lite";
import { DashboardPage } from "./dashboard/DashboardPage.tsx";
import { MessagesView } from "./messages/MessagesView.tsx";
import { QuickActionsView } from "./quick-actions/QuickActionsView.tsx";
import { TopBar } from "./TopBar.tsx";
import { ToolList } from "./tools/ToolList.tsx";
import type { Viewer } from "./Viewer.ts";
import { LoadingMask } from "./widgets/LoadingMask.tsx";
import { WindowsView } from "./windows/WindowsView.tsx";
import "./viewer.css";

export const ViewerPage = observer(function ViewerPage({ viewer }: { viewer: Viewer }) {
  const { dashboard, windows } = viewer;
  // Whether only the top window and the messages can be used.
  const isBlocked = windows.top !== undefined || viewer.quickActions.isOpen;
  return (
    <div className="viewer">
      <TopBar viewer={viewer} isBlocked={isBlocked} />
      <aside className="viewer-side">
        <ToolList viewer={viewer} isBlocked={isBlocked} />
        <MessagesView list={viewer.messages} />
      </aside>
      <main className="viewer-main">
        {dashboard && <DashboardPage dashboard={dashboard} viewer={viewer} isBlocked={isBlocked} />}
        {!dashboard && viewer.openingError && (
          <p className="viewer-refusal" role="alert">
            {viewer.openingError}
            {viewer.dashboardEntries.length > 0 && (
              <>
                <br />
                Choose another dashboard at the top.
              </>
            )}
          </p>
        )}
        {viewer.loading.isLoading && <LoadingMask />}
        {viewer.isBlockedByView && (
          // This mask only reacts to the mouse. With the keyboard, users press Escape.
          <div
            className="viewer-mask"
            aria-hidden="true"
            onPointerDown={viewer.quickActions.close}
          />
        )}
        {dashboard && <QuickActionsView key={dashboard.sid} viewer={viewer} />}
        <WindowsView viewer={viewer} />
      </main>
    </div>
  );
});
