import { escapeMarkup, Messages } from "../../shared/ui/Messages.ts";
import type { PageMessages } from "../host/failures.ts";
import { createViewElement, createViewRoot } from "../host/mount.tsx";
import { EmbeddedTextsProvider } from "../text/EmbeddedTextsContext.tsx";
import type { EmbeddedTexts } from "../text/embeddedTexts.ts";
import { loadPageTexts } from "../text/pageTexts.ts";
import { MessageBox } from "./MessageBox.tsx";

/** Shows messages above the whole page, for the views and for the page's own scripts. */
export function createPageMessages(): PageMessages {
  let messages: Promise<Messages> | undefined;
  return {
    error(text) {
      messages ??= loadPageTexts().then(mountMessages);
      messages.then((box) => box.alert("", escapeMarkup(text ?? ""))).catch(reportError);
    },
  };
}

function mountMessages(texts: EmbeddedTexts): Messages {
  const messages = new Messages(() => texts);
  const container = createViewElement();
  // Prevents the element from affecting the layout of the page.
  container.style.display = "contents";
  document.body.append(container);
  createViewRoot(container).render(
    <EmbeddedTextsProvider texts={texts}>
      <MessageBox messages={messages} />
    </EmbeddedTextsProvider>,
  );
  return messages;
}
