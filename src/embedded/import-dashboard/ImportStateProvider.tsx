import { createContext, type ReactNode, useEffect, useMemo, useState } from "react";
import { usePageEvent } from "../host/events.ts";
import type { WidgetId } from "../host/HostApi.ts";
import { useRequiredContext } from "../host/useRequiredContext.ts";
import { useUnmount } from "../window/useUnmount.ts";
import { ImportState } from "./ImportState.ts";

interface ImportContextValue {
  readonly state: ImportState;
  /** The greatest possible height of the dialog, in pixels. */
  readonly height: number | undefined;
}

const ImportContext = createContext<ImportContextValue | undefined>(undefined);

export const useImportContext = () => useRequiredContext(ImportContext, "ImportState");

type Props = {
  /** The dashboard to import from. The page can change it later with an event, as well as the height. */
  dashboardId: WidgetId;
  dialogHeight?: number;
  children?: ReactNode;
};

/** Holds the state of an import from another dashboard, for the view inside. */
export function ImportStateProvider({ dashboardId, dialogHeight, children }: Props) {
  const [state] = useState(() => new ImportState(dashboardId));
  const [height, setHeight] = useState(dialogHeight);
  useEffect(() => void state.changeSourceDashboard(dashboardId), [state, dashboardId]);
  usePageEvent("dashboardimportchanged", state.changeSourceDashboard);
  usePageEvent("viewportresized", setHeight);
  useUnmount(state.close);
  const value = useMemo(() => ({ state, height }), [state, height]);
  return <ImportContext value={value}>{children}</ImportContext>;
}
