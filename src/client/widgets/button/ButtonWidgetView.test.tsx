import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { loadTexts } from "../../../shared/text/texts.ts";
import { createSampleHost } from "../createSampleHost.ts";
import { Widget } from "../Widget.ts";
import { ButtonWidgetView } from "./ButtonWidgetView.tsx";

async function show(properties: object) {
  const host = createSampleHost(await loadTexts("english"), {}, { baseUrl: "/server" });
  const widget = new Widget({ id: 7, type: "button", title: "Leave", properties });
  return render(<ButtonWidgetView widget={widget} host={host} />);
}

test("a click on the icon presses the button, even if the mouse moves a little", async () => {
  const { container } = await show({ iconFile: "leave.svg", iconWidth: 40, iconHeight: 40 });
  const onClick = vi.fn();
  container.addEventListener("click", onClick);
  const icon = page.elementLocator(container.querySelector("img") ?? container);
  await userEvent.dragAndDrop(icon, icon, {
    sourcePosition: { x: 2, y: 8 },
    targetPosition: { x: 12, y: 8 },
  });
  expect(onClick).toHaveBeenCalledOnce();
});

test.each([
  ["its title", "", "Leave"],
  ["only its text", "Go home", "Go home"],
])("a button whose icon is missing shows %s", async (_, buttonText, expected) => {
  const { container } = await show({ iconFile: "gone.svg", buttonText });
  await expect.poll(() => container.querySelector("img")?.checkVisibility()).toBe(false);
  expect(container.textContent).toBe(expected);
});
