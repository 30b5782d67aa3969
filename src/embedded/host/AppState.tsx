import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useRef,
  useState,
} from "react";
import type { HostApi, InvokeApi, WidgetId } from "./HostApi.ts";

const InvokeContext = createContext<InvokeApi>(() => {});

/** Calls an operation of the host by its name, if the host has it. */
export function useInvokeApi(): InvokeApi {
  return useContext(InvokeContext);
}

type Props = {
  /** That of the first drawing stays the host, whatever later ones bring. */
  hostApi: HostApi;
  selectedWidgetId?: WidgetId | undefined;
  children: ReactNode;
};

/** Stands around every embedded view, and connects it with the page that shows it. */
export function AppState({ hostApi, selectedWidgetId, children }: Props) {
  const [host] = useState(hostApi);
  const invokeApi = useCallback<InvokeApi>(
    (name, ...args) => {
      // The host may be a page of others, written without types.
      if (typeof host[name] === "function") Reflect.apply(host[name], host, args);
    },
    [host],
  );
  const selected = useRef(selectedWidgetId);
  useEffect(() => {
    // Hosts write the same id as a number or as a text.
    if (String(selected.current ?? "") === String(selectedWidgetId ?? "")) return;
    selected.current = selectedWidgetId;
    invokeApi("selectWidget", selectedWidgetId);
  }, [selectedWidgetId, invokeApi]);
  return <InvokeContext value={invokeApi}>{children}</InvokeContext>;
}
