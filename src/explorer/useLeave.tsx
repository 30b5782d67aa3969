import type { PanelPage } from "../ui/panel/Panel.ts";
import { usePanelPage } from "../ui/panel/PanelView.tsx";

/** For the back icon of a dialog in the card of its widget: going back keeps what was changed. */
export function useLeave({ isChanged }: PanelPage): (() => void) | undefined {
  const { panel, onBack } = usePanelPage();
  return onBack && (isChanged ? () => void panel.apply() : onBack);
}
