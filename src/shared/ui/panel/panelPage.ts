import { createContext, useContext, useEffect } from "react";
import type { Panel, PanelPage } from "./Panel.ts";

interface PanelPageContextValue {
  readonly panel: Panel;
  readonly page: PanelPage;
  readonly isCard: boolean;
  /** Goes to the previous page. Undefined on the first page. */
  readonly onBack: (() => void) | undefined;
}

export const PanelPageContext = createContext<PanelPageContextValue | undefined>(undefined);

/** Returns the panel and the page around a component, and the function that goes back. */
export function usePanelPage(): PanelPageContextValue {
  const context = useContext(PanelPageContext);
  if (!context) throw new Error("This view is to stand on the page of a panel.");
  return context;
}

/**
 * Returns what the back icon of a header does. By default, it goes to the previous page of the panel. Pass a
 * function if something within the page must close first, or null for a header without the icon.
 */
export function useBackAction(
  customAction: (() => void) | null | undefined,
): (() => void) | undefined {
  const page = useContext(PanelPageContext);
  return customAction === undefined ? page?.onBack : (customAction ?? undefined);
}

/** As long as the component exists, the back gesture calls `goBack` before it leaves the page. */
export function useBackHandler(goBack: () => void): void {
  const { page, panel } = useContext(PanelPageContext) ?? {};
  useEffect(() => (page ? panel?.addBackHandler(page, goBack) : undefined), [page, panel, goBack]);
}
