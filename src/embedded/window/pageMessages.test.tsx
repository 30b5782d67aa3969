import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { createPageMessages } from "./pageMessages.tsx";

test("a message that replaces another one gets the focus, and Enter closes it", async () => {
  const field = document.body.appendChild(document.createElement("input"));
  field.focus();
  const messages = createPageMessages();
  const button = page.getByRole("button", { name: "OK" });
  messages.error("Not saved");
  await expect.element(button).toHaveFocus();
  // Screen readers announce the message when it gets the focus.
  const focused = vi.fn();
  document.addEventListener("focusin", focused, { once: true });
  messages.error("The server was not found");
  await vi.waitFor(() => expect(focused).toHaveBeenCalled());
  await expect.element(button).toHaveFocus();

  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByRole("alertdialog")).not.toBeInTheDocument();
  expect(document.activeElement).toBe(field);
});
