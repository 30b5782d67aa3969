import { observer } from "mobx-react-lite";
import { useId } from "react";
import { Modal } from "../../shared/ui/floating/Modal.tsx";
import { ignoreRepeatedTaps } from "../../shared/ui/input/taps.ts";
import { Markup } from "../../shared/ui/Markup.tsx";
import type { Messages } from "../../shared/ui/Messages.ts";
import { Button } from "../controls/Button.tsx";
import "./message-box.css";

/** Shows a message or a question, in the small size that suits large screens. */
export const MessageBox = observer(function MessageBox({ messages }: { messages: Messages }) {
  const { box, closeBox } = messages;
  const id = useId();
  if (!box) return null;
  return (
    <Modal
      // A new key makes the next message take the focus, so that screen readers announce it.
      key={box.id}
      className="embedded-message-layer"
      role="alertdialog"
      aria-labelledby={id}
      onDismiss={closeBox}
    >
      <div className="embedded-message-box">
        <div id={id} className="embedded-message-text">
          <Markup text={box.message} />
        </div>
        <div className="embedded-message-buttons">
          {box.buttons.map((button) => (
            <Button
              key={button.id}
              ui={button.className === "applyBtn" ? "blue" : "grey"}
              text={button.text}
              handler={ignoreRepeatedTaps(() => closeBox(button.id))}
            />
          ))}
        </div>
      </div>
    </Modal>
  );
});
