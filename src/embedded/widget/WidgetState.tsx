import { createContext, type ReactNode, useMemo, useState } from "react";
import { useAppState } from "../host/AppState.tsx";
import type { WidgetId } from "../host/HostApi.ts";
import type { WidgetRecord } from "../host/hostPage.ts";
import { useRequiredContext } from "../host/useRequiredContext.ts";
import { getWidgetId } from "../host/widgets.ts";
import { WidgetRequestQueue } from "./WidgetRequestQueue.ts";

interface WidgetContextValue extends Pick<WidgetRequestQueue, "sendRequest"> {
  readonly widgetRecord: WidgetRecord;
  readonly widgetId: WidgetId;
}

const WidgetContext = createContext<WidgetContextValue | undefined>(undefined);

export const useWidget = () => useRequiredContext(WidgetContext, "WidgetState");

type Props = { widgetRecord: WidgetRecord; children?: ReactNode };

/** Surrounds the views of one widget, and sends their requests to the server. */
export function WidgetState({ widgetRecord, children }: Props) {
  const { invokeApi } = useAppState();
  const widgetId = getWidgetId(widgetRecord);
  const [{ sendRequest }] = useState(
    () =>
      new WidgetRequestQueue("./DataHandler.ashx", (isBusy) =>
        invokeApi(isBusy ? "setWidgetLoading" : "clearWidgetLoading", widgetId),
      ),
  );
  const widget = useMemo(
    () => ({ widgetRecord, widgetId, sendRequest }),
    [widgetRecord, widgetId, sendRequest],
  );
  return <WidgetContext value={widget}>{children}</WidgetContext>;
}
