import { Button, type PressHandler } from "../../shared/ui/Button.tsx";
import { useTexts } from "../../shared/ui/TextsContext.tsx";
import type { Entrance } from "../connection/Entrance.ts";

const NOTICE_MS = 3000;

export function ContactSupportButton({ entrance }: { entrance: Entrance }) {
  const texts = useTexts();
  return (
    <Button
      className="send-log-files-btn"
      data-item-id="logFileSenderButtonId"
      onPress={createSendLogHandler(entrance)}
    >
      {texts.CONTACT_SUPPORT}
    </Button>
  );
}

/** Does the same as `ContactSupportButton`, but looks like a link. */
export function ContactSupportLink({ entrance }: { entrance: Entrance }) {
  const texts = useTexts();
  return (
    <button
      type="button"
      className="send-log-files-text"
      data-item-id="logFileSenderTextId"
      onClick={createSendLogHandler(entrance)}
    >
      <span className="text cleartext">{texts.CONTACT_SUPPORT}</span>
    </button>
  );
}

function createSendLogHandler({ messages, sendLog, texts }: Entrance): PressHandler {
  return async ({ currentTarget }) => {
    messages.showToastBeside(texts.EXPORTING_LOG_FILE, NOTICE_MS, currentTarget);
    if ((await sendLog()) !== "saved") return;
    messages.showToastBeside(texts.LOG_FILE_DOWNLOADED, NOTICE_MS, currentTarget);
  };
}
