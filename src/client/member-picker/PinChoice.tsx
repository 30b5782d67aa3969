import { observer } from "mobx-react-lite";
import type { KeyboardEvent } from "react";
import { classNames } from "../../shared/ui/classNames.ts";
import { IconButton } from "../../shared/ui/Icon.tsx";
import { useHold } from "../../shared/ui/input/useHold.ts";
import { useTexts } from "../../shared/ui/TextsContext.tsx";
import type { Member } from "./MemberList.ts";
import type { MemberPicker } from "./MemberPicker.ts";

type Props = { picker: MemberPicker; member: Member };

/** A member to go to, or to pin: by its pin, a long press or the space bar. */
export const PinChoice = observer(function PinChoice({ picker, member }: Props) {
  const { selection, tap, textOf, toggle } = picker;
  const texts = useTexts();
  const holdListeners = useHold(() => toggle(member));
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
        {...holdListeners}
        // A mouse has the pin, and a keyboard the space bar.
        onContextMenu={(event) => event.preventDefault()}
        onClick={() => tap(member)}
        onKeyDown={pinByKey}
        onKeyUp={pinByKey}
      >
        <span className="choice-text">{text}</span>
      </button>
      <IconButton
        src="pin.svg"
        className="pin-control"
        label={`${texts.PIN}: ${text}`}
        aria-pressed={isPinned}
        onPress={() => toggle(member)}
      />
    </div>
  );
});
