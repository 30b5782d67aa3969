import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { loadTexts } from "../../../shared/text/texts.ts";
import { TextsProvider } from "../../../shared/ui/TextsContext.tsx";
import { NotificationItem } from "./NotificationItem.tsx";
import "../../../shared/ui/design.css";

test("cuts off a long message until the notification is selected", async () => {
  const notification = { id: "1", message: "Antwerp, Ghent, Porto, ".repeat(300) };
  const ignore = () => undefined;
  const texts = await loadTexts("english");
  const item = (isSelected: boolean) => (
    <TextsProvider texts={texts}>
      <NotificationItem
        notification={notification}
        isSelected={isSelected}
        onTap={ignore}
        onLongPress={ignore}
      />
    </TextsProvider>
  );
  const { container, rerender } = await render(item(false));
  expect(container.clientHeight).toBeGreaterThan(100);
  expect(container.clientHeight).toBeLessThan(250);
  await rerender(item(true));
  expect(container.clientHeight).toBeGreaterThan(1000);
});
