import { type KeyboardEvent, useEffect, useRef, useState } from "react";
import { classNames } from "../../shared/ui/classNames.ts";
import { Modal } from "../../shared/ui/floating/Modal.tsx";
import type { Alignment } from "../../shared/ui/floating/place.ts";
import { type Target, useBeside } from "../../shared/ui/floating/useBeside.ts";
import { passFocus } from "../../shared/ui/focus.ts";
import { Icon } from "../../shared/ui/Icon.tsx";
import "./context-menu.css";

export interface MenuItem {
  readonly text: string;
  /** Without it and without further items, it can't be chosen now. With both, a click does this. */
  readonly act?: (() => void) | undefined;
  /** Undefined for what is never ticked. */
  readonly isTicked?: boolean | undefined;
  readonly items?: readonly MenuItem[] | undefined;
}

/** A line keeps groups of items apart. */
export type MenuEntry = MenuItem | "line";

type MenuProps = {
  /** What the commands are about. */
  label: string;
  entries: readonly MenuEntry[];
  beside: Target;
  onChoose: (item: MenuItem) => void;
  onClose: () => void;
};

/** The commands on a thing. Some of them lead to further ones. */
export function ContextMenu({ onClose, ...others }: MenuProps) {
  return (
    <Modal className="context-menu-layer" aria-label={others.label} onDismiss={onClose}>
      <MenuPanel alignment="tl-br" hasFocus {...others} />
    </Modal>
  );
}

type PanelProps = Omit<MenuProps, "onClose"> & {
  alignment: Alignment;
  /** Its first item gets it. */
  hasFocus: boolean;
  /** Leads back to the menu before. */
  onLeave?: () => void;
  /** The pointer has come to it. */
  onReach?: () => void;
};

interface Opened {
  readonly item: MenuItem;
  readonly element: HTMLElement;
  /** By a key or a click, after which one goes on in it. */
  readonly isEntered: boolean;
}

const STEPS: Readonly<Record<string, number>> = { ArrowDown: 1, ArrowUp: -1 };
/** Letters that follow each other as quickly belong to one word. */
const TYPING_MS = 1000;
/** On its way to further items, the pointer crosses others. Whoever means one of these rests there. */
const REST_MS = 300;

function MenuPanel(props: PanelProps) {
  const { label, entries, beside, alignment, hasFocus, onChoose, onLeave, onReach } = props;
  const panel = useRef<HTMLDivElement>(null);
  const typed = useRef({ text: "", time: 0 });
  const [opened, setOpened] = useState<Opened>();
  const rest = useRef<ReturnType<typeof setTimeout>>(undefined);
  useBeside(panel, beside, alignment);
  useEffect(() => {
    if (hasFocus) passFocus(() => listButtons(panel.current)[0]?.focus());
  }, [hasFocus]);

  const stay = () => clearTimeout(rest.current);
  const open = (next: Opened | undefined) => {
    stay();
    setOpened(next);
  };
  const aim = (next: Opened | undefined) => {
    if (!opened) return open(next);
    stay();
    rest.current = setTimeout(() => setOpened(next), REST_MS);
  };
  const leave = () => {
    opened?.element.focus();
    open(undefined);
  };
  /** What was typed of a name up to now. A space begins none: it presses the item. */
  const type = ({ key, timeStamp }: KeyboardEvent) => {
    const { text, time } = typed.current;
    const before = timeStamp - time < TYPING_MS ? text : "";
    const isLetter = key.length === 1 && (key !== " " || before !== "");
    typed.current = { text: isLetter ? before + key.toLowerCase() : "", time: timeStamp };
    return typed.current.text;
  };
  const onKeyDown = (event: KeyboardEvent) => {
    const { key, ctrlKey, altKey, metaKey } = event;
    if (ctrlKey || altKey || metaKey) return;
    const buttons = listButtons(panel.current);
    const current = buttons.indexOf(document.activeElement as HTMLButtonElement);
    const text = type(event);
    const target = findByKey(buttons, current, key) ?? findByText(buttons, current, text);
    if (target) target.focus();
    else if (key === "ArrowLeft") onLeave?.();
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
        onPointerEnter={onReach}
      >
        {entries.map((entry, index) =>
          entry === "line" ? (
            // biome-ignore lint/suspicious/noArrayIndexKey: lines are all alike.
            <hr key={`line ${index}`} />
          ) : (
            <MenuButton
              key={entry.text}
              item={entry}
              isOpen={entry.text === opened?.item.text}
              onOpen={(element, isEntered) => {
                const next = entry.items && { item: entry, element, isEntered };
                return isEntered ? open(next) : aim(next);
              }}
              onChoose={() => onChoose(entry)}
            />
          ),
        )}
      </div>
      {opened?.item.items && (
        <MenuPanel
          key={opened.item.text}
          label={opened.item.text}
          entries={opened.item.items}
          beside={opened.element}
          alignment="tl-tr"
          hasFocus={opened.isEntered}
          onChoose={onChoose}
          onLeave={leave}
          onReach={stay}
        />
      )}
    </>
  );
}

type ButtonProps = {
  item: MenuItem;
  isOpen: boolean;
  /** Shows the further items, if there are any. */
  onOpen: (button: HTMLElement, isEntered: boolean) => void;
  onChoose: () => void;
};

function MenuButton({ item, isOpen, onOpen, onChoose }: ButtonProps) {
  const { text, act, isTicked, items } = item;
  /** The pointer has come, and not moved here yet. */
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
        // Where it rests while a menu opens by a key, nobody has pointed at anything.
        if (movementX === 0 && movementY === 0) return;
        // What the item opens follows it in whether it has a frame.
        if (isReached.current) passFocus(() => currentTarget.focus());
        isReached.current = false;
        // Keys may have led away since, and into what lies behind an item.
        if (currentTarget === document.activeElement) onOpen(currentTarget, false);
      }}
      onKeyDown={({ key, currentTarget }) => key === "ArrowRight" && onOpen(currentTarget, true)}
      onClick={({ currentTarget, nativeEvent }) => {
        // A finger or a pen has no other way to what else there is.
        const isTap = /touch|pen/.test((nativeEvent as PointerEvent).pointerType);
        if (items && (!act || isTap)) onOpen(currentTarget, true);
        else onChoose();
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

/** Arrows go round. */
function findByKey(buttons: readonly HTMLButtonElement[], current: number, key: string) {
  const step = STEPS[key];
  if (step) return buttons.at((Math.max(current, step < 0 ? 0 : -1) + step) % buttons.length);
  if (key === "Home") return buttons[0];
  return key === "End" ? buttons.at(-1) : undefined;
}

/** The next item that begins so. Further letters may go on with the one that the first has found. */
function findByText(buttons: readonly HTMLButtonElement[], current: number, text: string) {
  if (text === "") return undefined;
  // The same letter again leads from one to the next.
  const start = text === text.charAt(0).repeat(text.length) ? text.charAt(0) : text;
  const next = start.length === 1 ? current + 1 : current;
  const inTurn = [...buttons.slice(next), ...buttons.slice(0, next)];
  return inTurn.find(({ textContent }) => textContent.toLowerCase().startsWith(start));
}
