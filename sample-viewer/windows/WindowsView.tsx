import { observer } from "mobx-react-lite";
import type { Viewer } from "../Viewer.ts";
import { WindowView } from "./WindowView.tsx";
import "./windows.css";

/** Lies over the dashboard while any window is open. */
export const WindowsView = observer(function WindowsView({ viewer }: { viewer: Viewer }) {
  const { open, top, tapMask } = viewer.windows;
  if (open.length === 0) return null;
  return (
    <div className="viewer-windows">
      {open.map((window) => (
        <WindowView key={window.id} window={window} viewer={viewer} isOnTop={window === top}>
          {/* The keyboard has Escape and the window's own buttons. */}
          <div
            className="viewer-mask"
            aria-hidden="true"
            onMouseDown={(event) => {
              // The focus stays in the window.
              event.preventDefault();
              // The second click of a double one belongs to what has opened it.
              if (event.detail === 1) tapMask();
            }}
          />
        </WindowView>
      ))}
    </div>
  );
});
