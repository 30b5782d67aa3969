import { observer } from "mobx-react-lite";
import { useRef } from "react";
import type { Dashboard } from "./Dashboard.ts";
import { WidgetLauncher } from "./WidgetLauncher.tsx";
import "./widget-tray.css";

/** An upward movement of this length opens the list as a tap does. */
const SWIPE_PX = 16;

/** At the bottom of the page, under the thumb: the way to the other widgets. */
export const WidgetTray = observer(function WidgetTray({ dashboard }: { dashboard: Dashboard }) {
  const { isLauncherOpen, setLauncherOpen, texts } = dashboard;
  const startY = useRef<number>(undefined);
  return (
    <>
      <button
        type="button"
        className="widget-launcher-tray"
        data-item-id="widgetLauncherButton"
        aria-haspopup="dialog"
        aria-expanded={isLauncherOpen}
        onClick={() => setLauncherOpen(true)}
        onPointerDown={(event) => {
          event.currentTarget.setPointerCapture(event.pointerId);
          startY.current = event.clientY;
        }}
        onPointerMove={({ clientY }) => {
          if (startY.current === undefined || startY.current - clientY < SWIPE_PX) return;
          startY.current = undefined;
          setLauncherOpen(true);
        }}
        onPointerUp={() => {
          startY.current = undefined;
        }}
      >
        <span className="widget-launcher-handle" />
        {texts.WIDGETS}
      </button>
      {isLauncherOpen && <WidgetLauncher dashboard={dashboard} />}
    </>
  );
});
