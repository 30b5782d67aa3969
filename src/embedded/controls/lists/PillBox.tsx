import { type ComponentProps, type MouseEvent, type ReactNode, useRef } from "react";
import { classNames } from "../../../shared/ui/classNames.ts";
import { ignoreSecondClick } from "../../../shared/ui/input/taps.ts";
import { useEmbeddedTexts } from "../../text/EmbeddedTextsContext.tsx";
import "./pill-box.css";

interface Pill {
  readonly text: string;
  readonly icon?: ReactNode;
}

type Props<Given extends Pill> = {
  pills?: readonly Given[] | undefined;
  className?: string | undefined;
  /** The name of the button with which the user selects more items. */
  actionLabel: string;
  actionHandler: () => void;
  /** Called with the removed item of `pills`. */
  removeHandler: (pill: Given) => void;
  clearHandler: () => void;
};

/**
 * Shows the selected items as pills. The caller stores them, and opens the dialog in which the user selects
 * them.
 */
export function PillBox<Given extends Pill>(props: Props<Given>) {
  const { pills = [], className, actionLabel, actionHandler, removeHandler, clearHandler } = props;
  const texts = useEmbeddedTexts();
  const action = useRef<HTMLButtonElement>(null);
  /** The pressed button will disappear or be disabled, so move the focus first. */
  const moveFocusAndRemove = (remove: () => void) => {
    action.current?.focus();
    remove();
  };
  /** The field looks like a select box, so a click anywhere in it also opens the dialog. */
  const open = ({ target }: MouseEvent) => {
    if (target instanceof Element && !target.closest("button")) actionHandler();
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: keyboard users press the button inside.
    <div className={classNames(className, "pillbox-container")} onClick={open}>
      <div className="pillbox-pill-container">
        {pills.length === 0 && <span className="pillbox-placeholder">{texts.CHOOSE_OPTION}</span>}
        {pills.map((pill, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two pills may be the same.
          <div key={`pill-${index}`} className="pillbox-pill">
            {pill.icon && <span className="pillbox-pill-icon">{pill.icon}</span>}
            <span className="pillbox-pill-text" title={pill.text}>
              {pill.text}
            </span>
            <button
              type="button"
              className="pillbox-pill-clear-button"
              aria-label={`${texts.CLEAR}: ${pill.text}`}
              onClick={ignoreSecondClick(() => moveFocusAndRemove(() => removeHandler(pill)))}
            >
              <PillBoxCloseIcon />
            </button>
          </div>
        ))}
      </div>
      <div className="pillbox-action-container">
        <button
          type="button"
          className={classNames("pillbox-clear-button", pills.length === 0 && "hidden")}
          disabled={pills.length === 0}
          aria-label={texts.CLEAR}
          onClick={() => moveFocusAndRemove(clearHandler)}
        >
          <PillBoxCloseIcon />
        </button>
        <span className="pillbox-action-separator" />
        <button
          ref={action}
          type="button"
          className="pillbox-action-button"
          aria-label={actionLabel}
          onClick={() => actionHandler()}
        >
          <PillBoxArrowIcon />
        </button>
      </div>
    </div>
  );
}

function PillBoxCloseIcon(props: ComponentProps<"svg">) {
  return (
    <svg viewBox="0 0 20 20" aria-hidden="true" {...props}>
      <path d="m5.6 4.5 4.4 4.4 4.4-4.4 1.1 1.1-4.4 4.4 4.4 4.4-1.1 1.1-4.4-4.4-4.4 4.4-1.1-1.1L8.9 10 4.5 5.6z" />
    </svg>
  );
}

function PillBoxArrowIcon(props: ComponentProps<"svg">) {
  return (
    <svg viewBox="0 0 20 20" aria-hidden="true" {...props}>
      <path d="m4.9 7 5.1 5.1L15.1 7l1.1 1.1-6.2 6.2-6.2-6.2z" />
    </svg>
  );
}
