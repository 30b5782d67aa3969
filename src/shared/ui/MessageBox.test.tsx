import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { loadTexts } from "../text/texts.ts";
import { MessageBox } from "./MessageBox.tsx";
import { Messages } from "./Messages.ts";
import { TextsProvider } from "./TextsContext.tsx";

test("a double tap that continues on a new message box doesn't answer its question", async () => {
  const texts = await loadTexts("english");
  const messages = new Messages(() => texts);
  const onAnswer = vi.fn();
  void messages.confirm("", "Delete it?").then(onAnswer);
  await render(
    <TextsProvider texts={texts}>
      <MessageBox messages={messages} />
    </TextsProvider>,
  );
  const yes = await page.getByRole("button", { name: "Yes" }).findElement();
  for (const detail of [2, 3, 4, 1]) {
    expect(messages.box).toBeDefined();
    yes.dispatchEvent(new MouseEvent("click", { bubbles: true, detail }));
  }
  await expect.poll(() => onAnswer.mock.calls).toEqual([[true]]);
});
