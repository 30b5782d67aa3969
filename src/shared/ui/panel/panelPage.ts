import { createContext, useContext, useEffect } from "react";
import type { Panel, PanelPage } from "./Panel.ts";

interface PageSetting {
  readonly panel: Panel;
  readonly page: PanelPage;
  readonly isCard: boolean;
  /** To the page before; the first page has none. */
  readonly onBack: (() => void) | undefined;
}

export const PageContext = createContext<PageSetting | undefined>(undefined);

/** The panel that a page stands in, and how it leads back. */
export function usePanelPage(): PageSetting {
  const setting = useContext(PageContext);
  if (!setting) throw new Error("This view is to stand on the page of a panel.");
  return setting;
}

/**
 * For the back icon of a header. What is given leads out of something within the page, and null shows
 * no icon; without either, a panel leads to its page before.
 */
export function useWayBack(given: (() => void) | null | undefined): (() => void) | undefined {
  const page = useContext(PageContext);
  return given === undefined ? page?.onBack : (given ?? undefined);
}

/** What the back gesture does before it leaves the page, as long as this is drawn and something is given. */
export function useBackWithin(goBack: (() => void) | undefined): void {
  const { page, panel } = useContext(PageContext) ?? {};
  useEffect(
    () => (page && goBack ? panel?.goBackBy(page, goBack) : undefined),
    [page, panel, goBack],
  );
}
