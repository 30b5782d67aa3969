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
  const isWaiting = windows.top !== undefined || viewer.quickActions.isOpen;
  return (
    <div className="viewer">
      <TopBar viewer={viewer} isWaiting={isWaiting} />
      <aside className="viewer-side">
        <ToolList viewer={viewer} isWaiting={isWaiting} />
        <MessagesView list={viewer.messages} />
      </aside>
      <main className="viewer-main">
        {dashboard && <DashboardPage dashboard={dashboard} viewer={viewer} isWaiting={isWaiting} />}
        {!dashboard && viewer.refusal && (
          <p className="viewer-refusal" role="alert">
            {viewer.refusal}
            {viewer.entries.length > 0 && (
              <>
                <br />
                Choose another dashboard at the top.
              </>
            )}
          </p>
        )}
        {viewer.loading.isOn && <LoadingMask />}
        {viewer.isMasked && (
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
