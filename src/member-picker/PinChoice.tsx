import { observer } from "mobx-react-lite";
import { type KeyboardEvent, useRef } from "react";
import { classNames } from "../ui/classNames.ts";
import { IconButton } from "../ui/Icon.tsx";
import { useTexts } from "../ui/TextsContext.tsx";
import type { Member } from "./MemberList.ts";
import type { MemberPicker } from "./MemberPicker.ts";

const LONG_PRESS_MS = 350;

type Props = { picker: MemberPicker; member: Member };

/** A member to go to, or to pin: by its pin, a long press or the space bar. */
export const PinChoice = observer(function PinChoice({ picker, member }: Props) {
  const { selection, tap, textOf, toggle } = picker;
  const texts = useTexts();
  const hold = useHold(() => toggle(member));
  const isPinned = selection.hostCodes.has(member.hostCode);
  const text = textOf(member);
  const pinByKey = (event: KeyboardEvent) => {
    if (event.key !== " ") return;
    // Otherwise the button is pressed, too, once the key is let go.
    event.preventDefault();
    if (event.type === "keydown" && !event.repeat) toggle(member);
  };
  return (
    <div className={classNames("choice", isPinned && "choice-chosen")}>
      <button
        type="button"
        className="choice-target"
        {...hold.listeners}
        onClick={() => {
          if (!hold.isOver()) tap(member);
        }}
        onKeyDown={pinByKey}
        onKeyUp={pinByKey}
      >
        <span className="choice-text">{text}</span>
      </button>
      <IconButton
        src="pin.svg"
        className="pin-control"
        label={`${texts.PIN} ${text}`}
        aria-pressed={isPinned}
        onPress={() => toggle(member)}
      />
    </div>
  );
});

/** Tells a long press from a tap. A finger that moves scrolls: the browser then cancels the press. */
function useHold(onHold: () => void) {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const isHeld = useRef(false);
  const end = () => clearTimeout(timer.current);
  return {
    /** The click that ends a long press is no tap of its own. */
    isOver: () => isHeld.current,
    listeners: {
      onPointerDown: () => {
        end();
        isHeld.current = false;
        timer.current = setTimeout(() => {
          isHeld.current = true;
          onHold();
        }, LONG_PRESS_MS);
      },
      onPointerUp: end,
      onPointerCancel: end,
      onPointerLeave: end,
      onContextMenu: (event: { preventDefault(): void }) => event.preventDefault(),
    },
  };
}
