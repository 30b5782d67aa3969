import { createContext, type ReactNode, useContext, useEffect, useMemo, useState } from "react";
import { getResourceText } from "../text/pageTexts.ts";
import { callPageSafely, firePageEvent } from "./events.ts";
import {
  type HostApi,
  type HostRecord,
  type InvokeApi,
  isSameId,
  type WidgetId,
} from "./HostApi.ts";
import { mustConfirmWidgetClose, onlyWhileDashboardOpen } from "./page.ts";

/** The state that all views inside `AppState` can use. */
interface EmbeddedState {
  /** The host page's record of the open dashboard, if the page has one. */
  readonly dashboardRecord: HostRecord | undefined;
  /** Calls a method of the host object by its name. Does nothing if the method is missing. */
  readonly invokeApi: InvokeApi;
  readonly view: {
    readonly selectedWidgetId: WidgetId | undefined;
    selectWidget(id?: WidgetId): void;
    /**
     * Removes a widget from its dashboard. If the user's settings require it, the user must confirm this
     * first.
     */
    closeWidget(id: WidgetId): void;
  };
}

const NO_HOST: EmbeddedState = {
  dashboardRecord: undefined,
  invokeApi: () => {},
  view: { selectedWidgetId: undefined, selectWidget: () => {}, closeWidget: () => {} },
};

const StateContext = createContext(NO_HOST);

export function useAppState(): EmbeddedState {
  return useContext(StateContext);
}

interface Props {
  /** Only the first host object and the first record are used. Later ones are ignored. */
  readonly hostApi?: HostApi | undefined;
  readonly dashboardRecord?: HostRecord | undefined;
  readonly selectedWidgetId?: WidgetId | undefined;
  readonly children?: ReactNode;
}

/** Surrounds every embedded view, and connects it with the host page. */
export function AppState({ hostApi, dashboardRecord, selectedWidgetId, children }: Props) {
  const [host] = useState(() => hostApi);
  const [record] = useState(() => dashboardRecord);
  const [selected, setSelected] = useState(selectedWidgetId);
  const invokeApi = useMemo(() => createInvokeApi(host), [host]);
  useEffect(() => {
    if (isSameId(selected, selectedWidgetId)) return;
    invokeApi("selectWidget", selectedWidgetId);
    setSelected(selectedWidgetId);
  }, [selected, selectedWidgetId, invokeApi]);

  const state = useMemo<EmbeddedState>(() => {
    const selectWidget = (id?: WidgetId) => invokeApi("selectWidget", id);
    const remove = (id: WidgetId) => invokeApi("removeWidget", id, () => invokeApi("selectWidget"));
    const closeWidget = (id: WidgetId) => {
      if (!mustConfirmWidgetClose()) return remove(id);
      const fn = onlyWhileDashboardOpen((button: string) => {
        if (button === "ok") remove(id);
      });
      firePageEvent("confirm", { msg: getResourceText("CONFIRM_CLOSE_WIDGET"), fn });
    };
    const view = { selectedWidgetId: selected, selectWidget, closeWidget };
    return { dashboardRecord: record, invokeApi, view };
  }, [invokeApi, record, selected]);
  return <StateContext value={state}>{children}</StateContext>;
}

function createInvokeApi(host: HostApi = {}): InvokeApi {
  return (name, ...args) => {
    const operation = host[name];
    // Host pages may be written without types, so check this at runtime.
    if (typeof operation === "function") callPageSafely(() => Reflect.apply(operation, host, args));
  };
}
