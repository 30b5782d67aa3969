import { observer } from "mobx-react-lite";
import { useId } from "react";
import { Modal } from "../../shared/ui/floating/Modal.tsx";
import { ignoreFurtherTaps } from "../../shared/ui/input/taps.ts";
import { Markup } from "../../shared/ui/Markup.tsx";
import type { Messages } from "../../shared/ui/Messages.ts";
import { Button } from "../controls/Button.tsx";
import "./message-box.css";

/** A message or a question, as small as all that stands around it on a large screen. */
export const MessageBox = observer(function MessageBox({ messages }: { messages: Messages }) {
  const { box, closeBox } = messages;
  const id = useId();
  if (!box) return null;
  return (
    <Modal
      // The next message takes the focus anew, by which it is heard.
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
              handler={ignoreFurtherTaps(() => closeBox(button.id))}
            />
          ))}
        </div>
      </div>
    </Modal>
  );
});
