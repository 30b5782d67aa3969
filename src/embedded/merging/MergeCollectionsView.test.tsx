import { afterEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import type { JsonObject } from "../../shared/core/json.ts";
import { EmbeddedTextsProvider } from "../text/EmbeddedTextsContext.tsx";
import { loadEmbeddedTexts } from "../text/embeddedTexts.ts";
import { MergeCollectionState, MergeCollectionsView } from "./MergeCollectionsView.tsx";

const texts = await loadEmbeddedTexts("english");

afterEach(() => vi.unstubAllGlobals());

function openDialog(collections: readonly JsonObject[], onCalloutCancel = () => {}) {
  return render(
    <EmbeddedTextsProvider texts={texts}>
      <MergeCollectionState keyId={1} collections={collections}>
        <MergeCollectionsView
          hostContainer={{ onCalloutCancel }}
          collections={collections}
          dashboardId={4}
        />
      </MergeCollectionState>
    </EmbeddedTextsProvider>,
  );
}

test("collections have their names, whichever field contains them", async () => {
  vi.stubGlobal("fetch", async () => Response.json({}));
  await openDialog([
    { name: "Ports" },
    { collectionName: "Capitals" },
    { text: "Coast" },
    { displayText: "Islands" },
    { collection: { id: 7, name: "Strong" } },
  ]);
  for (const name of ["Ports", "Capitals", "Coast", "Islands", "Strong"]) {
    await expect.element(page.getByRole("checkbox", { name })).toBeInTheDocument();
  }
});

test("after saving, the page closes its window and gets the merged collection, but not after cancelling", async () => {
  const events: unknown[] = [];
  vi.stubGlobal("GlobalEvents", { fireEvent: (...event: unknown[]) => events.push(event) });
  vi.stubGlobal("fetch", async () => Response.json({ members: [] }));
  // This page keeps its window open.
  await openDialog([{ name: "Ports" }], () => events.push("closed"));
  await page.getByRole("button", { name: "Save" }).click();
  const saved = ["closed", ["mergecollectionsreadytosave", { members: [] }]];
  await expect.poll(() => events).toEqual(saved);
  await page.getByRole("button", { name: "Cancel" }).click();
  expect(events).toEqual([...saved, "closed"]);
});
