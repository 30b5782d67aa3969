import { observer } from "mobx-react-lite";
import { useId } from "react";
import { Button } from "./Button.tsx";
import { classNames } from "./classNames.ts";
import { CheckBox } from "./fields/CheckBox.tsx";
import { Modal } from "./floating/Modal.tsx";
import { ignoreRepeatedTaps } from "./input/taps.ts";
import { Markup } from "./Markup.tsx";
import type { MessageOption, Messages } from "./Messages.ts";
import "./message-box.css";

export const MessageBox = observer(function MessageBox({ messages }: { messages: Messages }) {
  const { box } = messages;
  const titleId = useId();
  const messageId = useId();
  if (!box) return null;
  return (
    <Modal
      // A new element for each message, so that it gets the focus and screen readers read it.
      key={box.id}
      className="message-box-layer"
      role="alertdialog"
      aria-labelledby={box.title ? titleId : messageId}
      aria-describedby={box.title ? messageId : undefined}
      onDismiss={box.requiresAnswer ? undefined : messages.closeBox}
    >
      <div className={classNames("message-box", box.className)}>
        {box.title && (
          <h2
            id={titleId}
            className="secondary-font-color orvane-dialog-title orvane-message-box-title"
          >
            <Markup text={box.title} />
          </h2>
        )}
        <div id={messageId} className="message-box-text">
          <Markup text={box.message} />
        </div>
        {box.option && <OptionCheckBox option={box.option} />}
        <div className="message-box-buttons">
          {box.buttons.map((button) => (
            <Button
              key={button.id}
              data-item-id={button.id}
              kind={button.className === "applyBtn" ? "primary" : "quiet"}
              className={button.className}
              onPress={ignoreRepeatedTaps(() => messages.closeBox(button.id))}
            >
              {button.text}
            </Button>
          ))}
        </div>
      </div>
    </Modal>
  );
});

const OptionCheckBox = observer(function Option({ option }: { option: MessageOption }) {
  const setChecked = (isChecked: boolean) => {
    option.isChecked = isChecked;
  };
  return (
    <CheckBox checked={option.isChecked} onChange={setChecked}>
      {option.text}
    </CheckBox>
  );
});
