import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { startClient } from "../../tests/startClient.ts";
import { LoadMaskView } from "../ui/LoadMaskView.tsx";
import { MessageBox } from "../ui/MessageBox.tsx";
import { TextsProvider } from "../ui/TextsContext.tsx";
import AppView from "./AppView.tsx";
import "../ui/design.css";

async function show() {
  const { app, server } = await startClient();
  app.home.help.closeTopic();
  await render(
    <TextsProvider texts={app.texts}>
      <div style={{ blockSize: 700 }}>
        <AppView app={app} />
      </div>
      <MessageBox messages={app.messages} />
      <LoadMaskView mask={app.mask} />
    </TextsProvider>,
  );
  return { app, server };
}

/** The name of what has the focus. */
const focused = () => {
  const element = document.activeElement;
  return element?.getAttribute("aria-label") ?? element?.getAttribute("data-item-id");
};

test("keyboards and screen readers go on from the list that has come", async () => {
  const { app } = await show();
  app.routes.go("dashboards");
  await expect.poll(focused).toBe("Dashboards");
  await expect.element(page.getByRole("button", { name: "Private" })).toBeVisible();
  await userEvent.keyboard("{Tab}{Enter}");
  await expect.poll(focused).toBe("Private");
  expect(document.title).toBe("Private – Orvane");

  app.catalogue.openSearch();
  await expect.poll(focused).toBe("Search");
  await userEvent.keyboard("{Escape}");
  await expect.poll(focused).toBe("Search");
  await userEvent.keyboard("{Enter}nothing like it{Enter}");
  await expect
    .poll(focused)
    .toBe("Search Results For nothing like it, No results found for the search specified.");
});

test("after the message, they go on from the page that stands in for a failed one", async () => {
  const { app, server } = await show();
  server.fail("dashboard/list", { status: 500 });
  app.routes.go("dashboards");
  await expect.poll(() => app.messages.box).toBeDefined();
  await userEvent.keyboard("{Enter}");
  await expect.poll(focused).toBe("failedPage");
  await userEvent.keyboard("{Tab}{Tab}{Tab}{Enter}");
  await expect.poll(focused).toBe("Dashboards");
});

test("nothing stays open behind the sign-in, where it would keep that from reacting", async () => {
  const { app } = await show();
  app.home.settings.welcome({ instanceId: "1", passwordResetMsg: "Expired" });
  app.pages.isMenuOpen = true;
  await expect.poll(() => document.querySelectorAll("dialog:modal")).toHaveLength(2);
  app.viewport.show("login");
  await expect.poll(() => document.querySelector("dialog:modal")).toBeNull();
});
