import { createContext, type ReactNode, useContext, useEffect, useMemo, useState } from "react";
import { getResourceText } from "../text/pageTexts.ts";
import { callPage, tellPage } from "./events.ts";
import {
  type HostApi,
  type HostRecord,
  type InvokeApi,
  isSameId,
  type WidgetId,
} from "./HostApi.ts";
import { inThisDashboard, isConfirmingClose } from "./page.ts";

/** What every embedded view finds around it. */
interface EmbeddedState {
  /** The open dashboard, where the host has a record of it. */
  readonly dashboardRecord: HostRecord | undefined;
  /** Calls an operation of the host by its name, if the host has it. */
  readonly invokeApi: InvokeApi;
  readonly view: {
    readonly selectedWidgetId: WidgetId | undefined;
    selectWidget(id?: WidgetId): void;
    /** Takes the widget off its dashboard, once the user agrees. */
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
  /** Like the record, that of the first drawing stays, whatever later ones bring. */
  readonly hostApi?: HostApi | undefined;
  readonly dashboardRecord?: HostRecord | undefined;
  readonly selectedWidgetId?: WidgetId | undefined;
  readonly children?: ReactNode;
}

/** Stands around every embedded view, and connects it with the page that shows it. */
export function AppState({ hostApi, dashboardRecord, selectedWidgetId, children }: Props) {
  const [host] = useState(() => hostApi);
  const [record] = useState(() => dashboardRecord);
  const [selected, setSelected] = useState(selectedWidgetId);
  const invokeApi = useMemo(() => callerOf(host), [host]);
  useEffect(() => {
    if (isSameId(selected, selectedWidgetId)) return;
    invokeApi("selectWidget", selectedWidgetId);
    setSelected(selectedWidgetId);
  }, [selected, selectedWidgetId, invokeApi]);

  const state = useMemo<EmbeddedState>(() => {
    const selectWidget = (id?: WidgetId) => invokeApi("selectWidget", id);
    const remove = (id: WidgetId) => invokeApi("removeWidget", id, () => invokeApi("selectWidget"));
    const closeWidget = (id: WidgetId) => {
      if (!isConfirmingClose()) return remove(id);
      const fn = inThisDashboard((button: string) => {
        if (button === "ok") remove(id);
      });
      tellPage("confirm", { msg: getResourceText("CONFIRM_CLOSE_WIDGET"), fn });
    };
    const view = { selectedWidgetId: selected, selectWidget, closeWidget };
    return { dashboardRecord: record, invokeApi, view };
  }, [invokeApi, record, selected]);
  return <StateContext value={state}>{children}</StateContext>;
}

function callerOf(host: HostApi = {}): InvokeApi {
  return (name, ...args) => {
    const operation = host[name];
    // The host may be a page of others, written without types.
    if (typeof operation === "function") callPage(() => Reflect.apply(operation, host, args));
  };
}
