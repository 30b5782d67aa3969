import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { DATA_SET } from "../../../../sample-server/dataSets.ts";
import { TextsProvider } from "../../../shared/ui/TextsContext.tsx";
import { openSample } from "../dashboardFixture.ts";
import { Sharing } from "./Sharing.ts";
import { SharingView } from "./SharingView.tsx";

/**
 * Ad blockers hide elements with these classes on all pages, because social networks use them for their
 * buttons.
 */
const HIDDEN = ".share-buttons, .shareLinks { display: none !important; }";

test.each([
  ["standard", false, ["Copy Link", "Share Dashboard"]],
  ["older", true, ["Copy Link", "Share Dashboard"]],
  // Nothing would be copied, and users would paste what they had copied before.
  ["older", false, ["Share Dashboard"]],
] as const)(
  "the dialog only shows the buttons that work: at a %s server, on a device that can share (%s)",
  async (...given) => {
    const [dataSet, canShare, buttons] = given;
    const { app, dashboard, device } = await openSample("Sales Overview", {
      dataSet: DATA_SET[dataSet],
    });
    if (canShare) Object.assign(device, { share: async () => true });
    const sharing = new Sharing(app, dashboard);
    await render(
      <TextsProvider texts={app.texts}>
        <style>{HIDDEN}</style>
        <SharingView sharing={sharing} />
      </TextsProvider>,
    );
    const shown = page
      .getByRole("button")
      .elements()
      .filter((button) => button.checkVisibility());
    expect(shown.map(({ textContent }) => textContent?.trim())).toEqual(buttons);
  },
);
