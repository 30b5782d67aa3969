import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { loadTexts } from "../../../shared/text/texts.ts";
import { TextsProvider } from "../../../shared/ui/TextsContext.tsx";
import { sampleHost } from "../../widgets/sampleHost.ts";
import { Widget } from "../../widgets/Widget.ts";
import { WidgetPath } from "./WidgetPath.tsx";

const texts = await loadTexts("english");
const bys = [{ keyId: 1, dimId: 3, displayText: "Region" }];

test.each([
  ["alone opens the groups", { viewBy: true }, []],
  ["among others stands in a menu", { viewBy: true, clearMember: true }, ["View By"]],
])("the choice of groups %s", async (_, menuOptions, commands) => {
  const host = sampleHost(texts);
  const [keyDimension] = bys;
  const item = { isByPathItem: true, keyDimension, firstByMembersList: bys, menuOptions };
  const widget = new Widget({ id: 1, viewerPath: { viewerPathItems: [item] } });
  const heard: unknown[] = [];
  host.events.on("groupbytap", (_widget, _anchor, given) => heard.push(given));
  await render(
    <TextsProvider texts={texts}>
      <WidgetPath widget={widget} host={host} />
    </TextsProvider>,
  );
  await page.getByRole("button", { name: "Region" }).click();
  for (const name of commands) await page.getByText(name).click();
  expect(heard).toEqual([bys]);
});
