import { observer } from "mobx-react-lite";
import { useEffect, useEffectEvent, useRef } from "react";
import { classNames } from "../../shared/ui/classNames.ts";
import { IconButton } from "../../shared/ui/Icon.tsx";
import type { LayoutHost } from "./LayoutHost.ts";
import type { PanMode } from "./PanMode.ts";
import "./pan-button.css";

type Props = { panMode: PanMode | undefined; host: LayoutHost };
type ToggleProps = { panMode: PanMode; host: LayoutHost };

/**
 * In pan mode, charts and maps ignore taps. The elements around them, which this selector finds, get the taps
 * instead.
 */
const CHARTS_IGNORING_TAPS = ".scroll-mode-engaged :is(.orvane-chart, .geo-widget)";

/** Turns pan mode on and off. If the whole page fits on the screen, there is no button. */
export const PanButton = observer(function PanButton({ panMode, host }: Props) {
  return panMode?.isAvailable ? <ToggleButton panMode={panMode} host={host} /> : null;
});

const ToggleButton = observer(function ToggleButton({ panMode, host }: ToggleProps) {
  const { messages, texts } = host;
  const button = useRef<HTMLButtonElement>(null);
  const describeMode = () =>
    panMode.isOn ? texts.DASHBOARD_PAN_MODE_ENABLED : texts.DASHBOARD_PAN_MODE_DISABLED;
  const showMode = () => messages.showToastBeside(describeMode(), undefined, button.current);
  /** If the user taps a chart in pan mode, tells them why nothing happens. */
  const explainIgnoredTap = useEffectEvent(({ target }: MouseEvent) => {
    if (target instanceof Element && target.matches(CHARTS_IGNORING_TAPS)) showMode();
  });
  useEffect(() => {
    const onClick = (event: MouseEvent) => explainIgnoredTap(event);
    document.addEventListener("click", onClick);
    return () => document.removeEventListener("click", onClick);
  }, []);
  return (
    <IconButton
      ref={button}
      data-item-id="scrollButton"
      className={classNames(panMode.isOn && "scroll-btn-pressed")}
      src="scroll.svg"
      label={describeMode()}
      onPress={() => {
        panMode.toggle();
        showMode();
      }}
    />
  );
});
