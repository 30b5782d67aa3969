import { observer } from "mobx-react-lite";
import type { KeyboardEvent } from "react";
import { classNames } from "../../shared/ui/classNames.ts";
import { IconButton } from "../../shared/ui/Icon.tsx";
import { useLongPress } from "../../shared/ui/input/useLongPress.ts";
import { useTexts } from "../../shared/ui/TextsContext.tsx";
import type { Member } from "./MemberList.ts";
import type { MemberPicker } from "./MemberPicker.ts";

type Props = { picker: MemberPicker; member: Member };

/** The row of a member. A tap opens the member. The pin icon, a long press and the space bar pin it. */
export const PinnableMemberChoice = observer(function PinnableMemberChoice({
  picker,
  member,
}: Props) {
  const { selection, openOrToggleMember, displayNameOf, toggleSelected } = picker;
  const texts = useTexts();
  const longPressListeners = useLongPress(() => toggleSelected(member));
  const isPinned = selection.hostCodes.has(member.hostCode);
  const text = displayNameOf(member);
  const togglePinWithSpaceBar = (event: KeyboardEvent) => {
    if (event.key !== " ") return;
    // Without this, releasing the space bar would also click the button.
    event.preventDefault();
    if (event.type === "keydown" && !event.repeat) toggleSelected(member);
  };
  return (
    <div className={classNames("choice", isPinned && "choice-chosen")}>
      <button
        type="button"
        className="choice-target"
        {...longPressListeners}
        // `longPressListeners` would also pin the member after a right click. Users with a mouse have the pin
        // icon instead.
        onContextMenu={(event) => event.preventDefault()}
        onClick={() => openOrToggleMember(member)}
        onKeyDown={togglePinWithSpaceBar}
        onKeyUp={togglePinWithSpaceBar}
      >
        <span className="choice-text">{text}</span>
      </button>
      <IconButton
        src="pin.svg"
        className="pin-control"
        label={`${texts.PIN}: ${text}`}
        aria-pressed={isPinned}
        onPress={() => toggleSelected(member)}
      />
    </div>
  );
});
