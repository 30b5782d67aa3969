import { type ReactNode, useEffect, useRef } from "react";
import { classNames } from "../classNames.ts";
import { Icon } from "../Icon.tsx";
import { LeadsOn } from "../panel/LeadsOn.tsx";
import { useOneStop } from "./useOneStop.ts";
import "../fields/check-box.css";
import "../fields/radio.css";
import "./choices.css";

type ChoicesProps = { label: string; className?: string; children: ReactNode };

/** Things to choose from. Headings may stand between them. */
export function Choices({ label, className, children }: ChoicesProps) {
  const list = useRef<HTMLFieldSetElement>(null);
  const listeners = useOneStop(list, ".choice");
  // After the dialog around it has opened: before, nothing has a place.
  useEffect(() => showChosen(list.current), []);
  return (
    <fieldset
      ref={list}
      aria-label={label}
      className={classNames("choices", className)}
      {...listeners}
    >
      {children}
    </fieldset>
  );
}

/** Where one excludes the others, it is in view from the start. */
function showChosen(list: HTMLElement | null): void {
  const chosen = list?.querySelector(".radio-input:checked")?.getBoundingClientRect();
  const scroller = list?.closest(".panel-content");
  if (!chosen || !scroller) return;
  const { bottom, height } = scroller.getBoundingClientRect();
  if (chosen.bottom > bottom) scroller.scrollTop += chosen.bottom - bottom + height / 2;
}

export function ChoicesTitle({ children }: { children: ReactNode }) {
  return <h3 className="choices-title">{children}</h3>;
}

type ChoiceProps = {
  text: string;
  /** A quieter line below it. */
  detail?: string;
  checked: boolean;
  /** Also called when the only one possible is tapped again. */
  onChoose: () => void;
  /** It excludes the others. */
  isSingle?: boolean;
  disabled?: boolean;
  /** Quieter, for what is there but does not show. */
  isFaint?: boolean;
  /** By which the row can be moved. */
  handle?: ReactNode;
  /** Before the text, such as an icon. */
  start?: ReactNode;
  /** What else can be done with the row, such as to pin it. */
  end?: ReactNode;
  itemId?: string;
};

/** A row that can be ticked, anywhere on it. */
export function Choice(props: ChoiceProps) {
  const { text, detail, checked, onChoose, isSingle, disabled, isFaint } = props;
  const { handle, start, end, itemId } = props;
  const isChosen = checked && "choice-chosen";
  return (
    <div className={classNames("choice", isChosen, isFaint && "choice-faint")}>
      {handle}
      <label className="choice-target">
        {start}
        <span className="choice-text">
          {text}
          {detail && <span className="choice-detail">{detail}</span>}
        </span>
        <input
          type={isSingle ? "radio" : "checkbox"}
          className={isSingle ? "radio-input" : "check-box-input"}
          data-item-id={itemId}
          checked={checked}
          disabled={disabled}
          readOnly
          onClick={onChoose}
          onKeyDown={(event) => {
            if (isSingle && event.key === "Enter") onChoose();
          }}
        />
      </label>
      {end}
    </div>
  );
}

type ChosenProps = {
  text: string;
  /** Before the text, such as a mark that the row does not show. */
  start?: ReactNode;
  isFaint?: boolean;
  /** By which the row can be moved. */
  handle?: ReactNode;
  /** The button that takes the row out. */
  end?: ReactNode;
  /** What a tap on the rest of the row does: it turns something on or off. */
  onPress?: () => void;
  isPressed?: boolean;
};

/** A row of what was chosen already. */
export function Chosen(props: ChosenProps) {
  const { text, start, isFaint, handle, end, onPress, isPressed } = props;
  const texts = (
    <>
      {start}
      <span className="choice-text">{text}</span>
    </>
  );
  return (
    <div className={classNames("choice", isFaint && "choice-faint")}>
      {handle}
      {onPress ? (
        <button type="button" className="choice-target" aria-pressed={isPressed} onClick={onPress}>
          {texts}
        </button>
      ) : (
        <span className="choice-target">{texts}</span>
      )}
      {end}
    </div>
  );
}

type FolderProps = {
  text: string;
  icon?: string | undefined;
  /** Something in it is chosen. */
  isChosen?: boolean;
  onOpen: () => void;
  /** What else can be done with the row, such as to remove it. */
  end?: ReactNode;
};

/** A row that leads to further ones. */
export function ChoiceFolder({ text, icon, isChosen, onOpen, end }: FolderProps) {
  return (
    <div className={classNames("choice", isChosen && "choice-chosen")}>
      <button type="button" className="choice-target" onClick={onOpen}>
        {icon && <Icon src={icon} />}
        <span className="choice-text">{text}</span>
        <LeadsOn />
      </button>
      {end}
    </div>
  );
}

/** Says that the order of the rows means something, though the user cannot change it. */
export function OrderMark() {
  return (
    <span className="choice-order" aria-hidden="true">
      ::
    </span>
  );
}
