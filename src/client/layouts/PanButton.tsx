import { observer } from "mobx-react-lite";
import { classNames } from "../../shared/ui/classNames.ts";
import { IconButton } from "../../shared/ui/Icon.tsx";
import type { LayoutHost } from "./LayoutHost.ts";
import type { PanMode } from "./PanMode.ts";
import "./pan-button.css";

type Props = { panMode: PanMode | undefined; host: LayoutHost };

/** Chooses what a finger does on a page that is longer than the screen. */
export const PanButton = observer(function PanButton({ panMode, host }: Props) {
  if (!panMode?.isOffered) return null;
  const { messages, texts } = host;
  const describe = () =>
    panMode.isOn ? texts.DASHBOARD_PAN_MODE_ENABLED : texts.DASHBOARD_PAN_MODE_DISABLED;
  return (
    <IconButton
      data-item-id="scrollButton"
      className={classNames(panMode.isOn && "scroll-btn-pressed")}
      src="scroll.svg"
      label={describe()}
      onPress={({ currentTarget }) => {
        panMode.toggle();
        messages.toast(describe(), undefined, currentTarget);
      }}
    />
  );
});
