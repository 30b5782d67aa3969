import { type KeyboardEvent, useEffect, useRef, useState } from "react";
import { classNames } from "../../shared/ui/classNames.ts";
import type { Alignment } from "../../shared/ui/floating/layerPosition.ts";
import { Modal } from "../../shared/ui/floating/Modal.tsx";
import { type Target, usePositionBeside } from "../../shared/ui/floating/usePositionBeside.ts";
import { preserveFocusVisibility } from "../../shared/ui/focus.ts";
import { Icon } from "../../shared/ui/Icon.tsx";
import "./context-menu.css";

export interface MenuItem {
  readonly text: string;
  /**
   * Called when the user selects the item. An item without `act` and `items` is disabled. If it has both, a
   * click calls `act`.
   */
  readonly act?: (() => void) | undefined;
  /** Undefined for items that never have a check mark. */
  readonly isTicked?: boolean | undefined;
  readonly items?: readonly MenuItem[] | undefined;
}

/** An item, or a separator between groups of items. */
export type MenuEntry = MenuItem | "line";

type MenuProps = {
  /** The name of the menu for screen readers. */
  label: string;
  entries: readonly MenuEntry[];
  beside: Target;
  onSelect: (item: MenuItem) => void;
  onClose: () => void;
};

/** A menu of commands. Some of them open a submenu. */
export function ContextMenu({ onClose, ...others }: MenuProps) {
  return (
    <Modal className="context-menu-layer" aria-label={others.label} onDismiss={onClose}>
      <MenuPanel alignment="tl-br" hasFocus {...others} />
    </Modal>
  );
}

type PanelProps = Omit<MenuProps, "onClose"> & {
  alignment: Alignment;
  /** Whether the first item gets the focus. */
  hasFocus: boolean;
  /** Closes this submenu, and returns to the menu that opened it. */
  onClose?: () => void;
  onPointerEnter?: () => void;
};

interface OpenSubmenu {
  readonly item: MenuItem;
  readonly element: HTMLElement;
  /** The submenu was opened by a key or a click, so it gets the focus. */
  readonly isEntered: boolean;
}

const STEPS: Readonly<Record<string, number>> = { ArrowDown: 1, ArrowUp: -1 };
/** Typed letters are combined into one search text if each follows the previous one within this time. */
const TYPING_MS = 1000;
/**
 * While a submenu is open, another item replaces it only after the pointer has rested there for this time. On
 * its way to the submenu, the pointer may cross other items.
 */
const SUBMENU_DELAY_MS = 300;

function MenuPanel(props: PanelProps) {
  const { label, entries, beside, alignment, hasFocus, onSelect, onClose, onPointerEnter } = props;
  const panel = useRef<HTMLDivElement>(null);
  const typed = useRef({ text: "", time: 0 });
  const [submenu, setOpened] = useState<OpenSubmenu>();
  const openTimer = useRef<ReturnType<typeof setTimeout>>(undefined);
  usePositionBeside(panel, beside, alignment);
  useEffect(() => {
    if (hasFocus) preserveFocusVisibility(() => listButtons(panel.current)[0]?.focus());
  }, [hasFocus]);

  const cancelOpening = () => clearTimeout(openTimer.current);
  const open = (next: OpenSubmenu | undefined) => {
    cancelOpening();
    setOpened(next);
  };
  const openAfterRest = (next: OpenSubmenu | undefined) => {
    if (!submenu) return open(next);
    cancelOpening();
    openTimer.current = setTimeout(() => setOpened(next), SUBMENU_DELAY_MS);
  };
  const closeSubmenu = () => {
    submenu?.element.focus();
    open(undefined);
  };
  /**
   * Returns the letters that the user has typed so far. A space can't be the first one, because it presses
   * the item.
   */
  const addTypedLetter = ({ key, timeStamp }: KeyboardEvent) => {
    const { text, time } = typed.current;
    const previousText = timeStamp - time < TYPING_MS ? text : "";
    const isLetter = key.length === 1 && (key !== " " || previousText !== "");
    typed.current = { text: isLetter ? previousText + key.toLowerCase() : "", time: timeStamp };
    return typed.current.text;
  };
  const onKeyDown = (event: KeyboardEvent) => {
    const { key, ctrlKey, altKey, metaKey } = event;
    if (ctrlKey || altKey || metaKey) return;
    const buttons = listButtons(panel.current);
    const current = buttons.indexOf(document.activeElement as HTMLButtonElement);
    const text = addTypedLetter(event);
    const target = findByKey(buttons, current, key) ?? findByText(buttons, current, text);
    if (target) target.focus();
    else if (key === "ArrowLeft") onClose?.();
    else if (key !== "Tab" && key !== "ArrowRight") return;
    event.preventDefault();
  };

  return (
    <>
      <div
        ref={panel}
        role="menu"
        aria-label={label}
        className="context-menu"
        onKeyDown={onKeyDown}
        onPointerEnter={onPointerEnter}
      >
        {entries.map((entry, index) =>
          entry === "line" ? (
            // biome-ignore lint/suspicious/noArrayIndexKey: all separators are the same.
            <hr key={`line ${index}`} />
          ) : (
            <MenuButton
              key={entry.text}
              item={entry}
              isOpen={entry.text === submenu?.item.text}
              onOpen={(element, isEntered) => {
                const next = entry.items && { item: entry, element, isEntered };
                return isEntered ? open(next) : openAfterRest(next);
              }}
              onSelect={() => onSelect(entry)}
            />
          ),
        )}
      </div>
      {submenu?.item.items && (
        <MenuPanel
          key={submenu.item.text}
          label={submenu.item.text}
          entries={submenu.item.items}
          beside={submenu.element}
          alignment="tl-tr"
          hasFocus={submenu.isEntered}
          onSelect={onSelect}
          onClose={closeSubmenu}
          onPointerEnter={cancelOpening}
        />
      )}
    </>
  );
}

type ButtonProps = {
  item: MenuItem;
  isOpen: boolean;
  /** Opens the submenu, if there is one. */
  onOpen: (button: HTMLElement, isEntered: boolean) => void;
  onSelect: () => void;
};

function MenuButton({ item, isOpen, onOpen, onSelect }: ButtonProps) {
  const { text, act, isTicked, items } = item;
  /** The pointer has entered the item, but has not moved inside it yet. */
  const isReached = useRef(false);
  return (
    <button
      type="button"
      {...(isTicked === undefined
        ? { role: "menuitem" }
        : { role: "menuitemcheckbox", "aria-checked": isTicked })}
      aria-haspopup={items && "menu"}
      aria-expanded={items && isOpen}
      className={classNames("context-menu-item", isTicked && "is-ticked")}
      tabIndex={-1}
      disabled={!act && !items}
      onPointerEnter={() => {
        isReached.current = true;
      }}
      onPointerMove={({ currentTarget, movementX, movementY }) => {
        // Browsers also fire this event when the menu opens below a resting pointer. The user has not pointed
        // at anything then.
        if (movementX === 0 && movementY === 0) return;
        // `preserveFocusVisibility` prevents a focus ring. Otherwise, a dialog that the item opens would show one, too.
        if (isReached.current) preserveFocusVisibility(() => currentTarget.focus());
        isReached.current = false;
        // The user may have moved the focus to another item with the keyboard. Then, don't open this submenu.
        if (currentTarget === document.activeElement) onOpen(currentTarget, false);
      }}
      onKeyDown={({ key, currentTarget }) => key === "ArrowRight" && onOpen(currentTarget, true)}
      onClick={({ currentTarget, nativeEvent }) => {
        // A tap opens the submenu, because fingers and pens have no other way to open it.
        const isTap = /touch|pen/.test((nativeEvent as PointerEvent).pointerType);
        if (items && (!act || isTap)) onOpen(currentTarget, true);
        else onSelect();
      }}
    >
      {isTicked && <Icon src="check.svg" />}
      <span className="context-menu-text">{text}</span>
      {items && <Icon src="next.svg" />}
    </button>
  );
}

function listButtons(panel: HTMLElement | null): readonly HTMLButtonElement[] {
  return [...(panel?.querySelectorAll<HTMLButtonElement>("button:enabled") ?? [])];
}

/** After the last item, the arrow keys continue with the first one. */
function findByKey(buttons: readonly HTMLButtonElement[], current: number, key: string) {
  const step = STEPS[key];
  if (step) return buttons.at((Math.max(current, step < 0 ? 0 : -1) + step) % buttons.length);
  if (key === "Home") return buttons[0];
  return key === "End" ? buttons.at(-1) : undefined;
}

/**
 * Finds the next item that starts with this text. After the second letter, this may still be the current
 * item.
 */
function findByText(buttons: readonly HTMLButtonElement[], current: number, text: string) {
  if (text === "") return undefined;
  // Typing the same letter again leads to the next item with this letter.
  const start = text === text.charAt(0).repeat(text.length) ? text.charAt(0) : text;
  const next = start.length === 1 ? current + 1 : current;
  const candidates = [...buttons.slice(next), ...buttons.slice(0, next)];
  return candidates.find(({ textContent }) => textContent.toLowerCase().startsWith(start));
}
