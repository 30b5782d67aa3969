import { Icon } from "../../shared/ui/Icon.tsx";
import { Button } from "../controls/Button.tsx";
import type { HostWindow } from "../host/hostPage.ts";
import { useEmbeddedTexts } from "../text/EmbeddedTextsContext.tsx";
import { DialogFrame } from "../window/DialogFrame.tsx";
import "./exception-drilling.css";

const CHOICES = [
  { choice: "passedThis", text: "PASSED_THIS", icon: "check.svg" },
  { choice: "passedLast", text: "PASSED_LAST", icon: "check.svg" },
  { choice: "failedThis", text: "FAILED_THIS", icon: "x.svg" },
  { choice: "failedLast", text: "FAILED_LAST", icon: "x.svg" },
] as const;

type DrillChoice = (typeof CHOICES)[number]["choice"];

type Props = {
  hostContainer: HostWindow;
  /** Choices that are missing here are hidden. */
  visibilityMap?: Readonly<Partial<Record<DrillChoice, boolean>>>;
  /** Drills into the selected member. `choice` limits which of its members are shown. */
  doDownlevel: (choice?: DrillChoice) => void;
};

/**
 * Asks the user which members to drill into: those that have passed or failed the test of an exception chart,
 * in this or the last period.
 */
export function ExceptionChartDrillingDialog(props: Props) {
  const { hostContainer, visibilityMap = {}, doDownlevel } = props;
  const texts = useEmbeddedTexts();
  const close = () => hostContainer.onCalloutCancel();
  const drawButton = (text: string, icon: string, drill: () => void) => (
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
      classPrefix="exception-chart-drilling-dialog"
      title={texts.EXCEPTION_DOWNLEVEL}
      hasHeader={false}
      onClose={close}
    >
      {drawButton(texts.EXCEPTION_DOWNLEVEL, "downarrowg.svg", () => doDownlevel())}
      {CHOICES.filter(({ choice }) => visibilityMap[choice]).map(({ choice, text, icon }) =>
        drawButton(texts[text], icon, () => doDownlevel(choice)),
      )}
    </DialogFrame>
  );
}
