import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { loadTexts } from "../../../shared/text/texts.ts";
import { TextsProvider } from "../../../shared/ui/TextsContext.tsx";
import { NotificationItem } from "./NotificationItem.tsx";
import "../../../shared/ui/design.css";

test("an alert that names hundreds of members leaves the next one on the screen", async () => {
  const notification = { id: "1", message: "Antwerp, Ghent, Porto, ".repeat(300) };
  const ignore = () => undefined;
  const { container } = await render(
    <TextsProvider texts={await loadTexts("english")}>
      <NotificationItem
        notification={notification}
        isSelected={false}
        onTap={ignore}
        onHold={ignore}
      />
    </TextsProvider>,
  );
  expect(container.clientHeight).toBeGreaterThan(100);
  expect(container.clientHeight).toBeLessThan(250);
});
