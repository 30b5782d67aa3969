import { type ReactNode, useEffect, useRef } from "react";
import { classNames } from "../classNames.ts";
import { Icon } from "../Icon.tsx";
import { DisclosureArrow } from "../panel/DisclosureArrow.tsx";
import { useRovingTabIndex } from "./useRovingTabIndex.ts";
import "../fields/check-box.css";
import "../fields/radio.css";
import "./choices.css";

type ChoicesProps = { label: string; className?: string; children: ReactNode };

/** A list of checkboxes or radio buttons. May contain titles. */
export function Choices({ label, className, children }: ChoicesProps) {
  const list = useRef<HTMLFieldSetElement>(null);
  const listeners = useRovingTabIndex(list, ".choice");
  // Wait until the dialog around the list has opened. Before that, the rows have no position.
  useEffect(() => scrollToSelected(list.current), []);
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

/** Scrolls to the selected radio button, if there is one. */
function scrollToSelected(list: HTMLElement | null): void {
  const selected = list?.querySelector(".radio-input:checked")?.getBoundingClientRect();
  const scroller = list?.closest(".panel-content");
  if (!selected || !scroller) return;
  const { bottom, height } = scroller.getBoundingClientRect();
  if (selected.bottom > bottom) scroller.scrollTop += selected.bottom - bottom + height / 2;
}

export function ChoicesTitle({ children }: { children: ReactNode }) {
  return <h3 className="choices-title">{children}</h3>;
}

type ChoiceProps = {
  text: string;
  /** A less prominent line below the text. */
  detail?: string;
  checked: boolean;
  /** With `isSingle`, also called when the user taps the selected row again. */
  onChoose: () => void;
  /** Whether the user can select only one row of the list. */
  isSingle?: boolean;
  disabled?: boolean;
  /** Whether the row is less prominent, for example because its measure is hidden. */
  isFaint?: boolean;
  /** The `DragHandle`, if the user can move the row. */
  handle?: ReactNode;
  /** Shown before the text, for example an icon. */
  start?: ReactNode;
  /** More buttons for the row, for example to pin it. */
  end?: ReactNode;
  itemId?: string;
};

/** A row with a checkbox or a radio button. The user can tap anywhere on it. */
export function Choice(props: ChoiceProps) {
  const { text, detail, checked, onChoose, isSingle, disabled, isFaint } = props;
  const { handle, start, end, itemId } = props;
  const selectedClass = checked && "choice-chosen";
  return (
    <div className={classNames("choice", selectedClass, isFaint && "choice-faint")}>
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

type SelectedRowProps = {
  text: string;
  /** Shown before the text, for example an icon which says that the row is hidden. */
  start?: ReactNode;
  isFaint?: boolean;
  /** The `DragHandle`, if the user can move the row. */
  handle?: ReactNode;
  /** The button that removes the row. */
  end?: ReactNode;
  /** Called when the user taps the text of the row, for example to show or hide a measure. */
  onPress?: () => void;
  isPressed?: boolean;
};

/** A row in a list of items that are already selected. */
export function SelectedRow(props: SelectedRowProps) {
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

type ChoiceFolderProps = {
  text: string;
  icon?: string | undefined;
  /** Whether something in the folder is selected. */
  hasSelection?: boolean;
  onOpen: () => void;
  /** More buttons for the row, for example to remove it. */
  end?: ReactNode;
};

/** A row that opens a list with more choices. */
export function ChoiceFolder({ text, icon, hasSelection, onOpen, end }: ChoiceFolderProps) {
  return (
    <div className={classNames("choice", hasSelection && "choice-chosen")}>
      <button type="button" className="choice-target" onClick={onOpen}>
        {icon && <Icon src={icon} />}
        <span className="choice-text">{text}</span>
        <DisclosureArrow />
      </button>
      {end}
    </div>
  );
}

/** Shows that the order of the rows matters, although the user can't change it. */
export function FixedOrderIcon() {
  return (
    <span className="choice-order" aria-hidden="true">
      ::
    </span>
  );
}
