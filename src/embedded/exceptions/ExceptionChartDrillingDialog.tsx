import { Icon } from "../../shared/ui/Icon.tsx";
import { Button } from "../controls/Button.tsx";
import type { HostWindow } from "../host/hostPage.ts";
import { DialogFrame } from "../window/DialogFrame.tsx";
import "./exception-drilling.css";

const CHOICES = [
  { choice: "passedThis", text: "Passed This", icon: "check.svg" },
  { choice: "passedLast", text: "Passed Last", icon: "check.svg" },
  { choice: "failedThis", text: "Failed This", icon: "x.svg" },
  { choice: "failedLast", text: "Failed Last", icon: "x.svg" },
] as const;

type DrillChoice = (typeof CHOICES)[number]["choice"];

type Props = {
  hostContainer: HostWindow;
  /** What there is to drill into. */
  visibilityMap: Readonly<Partial<Record<DrillChoice, boolean>>>;
  /** Without a choice, it is a drill like any other. */
  doDownlevel: (choice?: DrillChoice) => void;
};

/** Asks which of the members that an exception chart has counted are wanted. */
export function ExceptionChartDrillingDialog(props: Props) {
  const { hostContainer, visibilityMap, doDownlevel } = props;
  const close = () => hostContainer.onCalloutCancel();
  const draw = (text: string, icon: string, drill: () => void) => (
    <Button
      key={text}
      ui="transparent"
      className="option-button"
      text={text}
      icon={<Icon src={icon} />}
      handler={() => {
        drill();
        close();
      }}
    />
  );
  return (
    <DialogFrame
      className="exception-chart-drilling-dialog"
      part="exception-chart-drilling-dialog"
      title="Downlevel"
      hasHeader={false}
      onClose={close}
    >
      {draw("Downlevel", "downarrowg.svg", () => doDownlevel())}
      {CHOICES.filter(({ choice }) => visibilityMap[choice]).map(({ choice, text, icon }) =>
        draw(text, icon, () => doDownlevel(choice)),
      )}
    </DialogFrame>
  );
}
