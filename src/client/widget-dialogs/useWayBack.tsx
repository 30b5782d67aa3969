import type { PanelPage } from "../../shared/ui/panel/Panel.ts";
import { usePanelPage } from "../../shared/ui/panel/PanelView.tsx";

/** For the back icon: like every way out but Cancel, it keeps what was changed in the dialog. */
export function useWayBack({ isChanged }: PanelPage): (() => void) | undefined {
  const { panel, onBack } = usePanelPage();
  return onBack && isChanged ? () => void panel.apply() : onBack;
}
