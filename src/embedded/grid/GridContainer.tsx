import { observer } from "mobx-react-lite";
import { createContext, type ReactNode, useEffect, useMemo } from "react";
import { useAppState } from "../host/AppState.tsx";
import { useRequiredContext } from "../host/useRequiredContext.ts";
import { applyDataHandlerAnswer } from "../host/widgets.ts";
import { useWidget } from "../widget/WidgetState.tsx";
import { GridBody } from "./drawing/GridBody.tsx";
import { findOrCreateGrid, type GridWidget } from "./GridWidget.ts";
import { GridMenuView } from "./menus/GridMenuView.tsx";
import "./grid-widget.css";

const GridContext = createContext<GridWidget | undefined>(undefined);

/** Provides the grid of the surrounding widget to `GridContainer`. */
export function GridStateProvider({ children }: { children?: ReactNode }) {
  const widget = useWidget();
  const { invokeApi } = useAppState();
  const grid = useMemo(
    () => findOrCreateGrid({ ...widget, updateWidget: applyDataHandlerAnswer, invokeApi }),
    [widget, invokeApi],
  );
  useEffect(() => grid.mount(), [grid]);
  return <GridContext value={grid}>{children}</GridContext>;
}

type Props = {
  /** Hides the grid while the host page shows something else in its place. */
  hide?: boolean;
};

export const GridContainer = observer(function GridContainer({ hide = false }: Props) {
  const grid = useRequiredContext(GridContext, "GridState");
  return (
    <div
      ref={hideTouchesFromPage}
      className="grid-container widgetgrid-theme"
      style={hide ? { display: "none" } : {}}
    >
      {grid.message ? (
        <h1 className="grid-message">{grid.message}</h1>
      ) : (
        <GridBody key={grid.reactKey} grid={grid} />
      )}
      <GridMenuView menu={grid.menu} />
    </div>
  );
});

const TOUCH_EVENTS = ["touchstart", "touchmove", "touchend"] as const;

/** Hides touches in the grid from the host page, which would react to them as gestures. */
function hideTouchesFromPage(element: HTMLElement | null): () => void {
  const stopEvent = (event: Event) => event.stopPropagation();
  for (const type of TOUCH_EVENTS) element?.addEventListener(type, stopEvent, { passive: false });
  return () => {
    for (const type of TOUCH_EVENTS) element?.removeEventListener(type, stopEvent);
  };
}
