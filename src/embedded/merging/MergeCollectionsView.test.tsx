import { afterEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { EmbeddedTextsProvider } from "../text/EmbeddedTextsContext.tsx";
import { loadEmbeddedTexts } from "../text/embeddedTexts.ts";
import { MergeCollectionState, MergeCollectionsView } from "./MergeCollectionsView.tsx";

const texts = await loadEmbeddedTexts("english");

afterEach(() => vi.unstubAllGlobals());

test("collections have their names, whichever of its lists a page has taken them from", async () => {
  vi.stubGlobal("fetch", async () => Response.json({}));
  const collections = [{ name: "Ports" }, { collectionName: "Capitals" }, { text: "Coast" }];
  await render(
    <EmbeddedTextsProvider texts={texts}>
      <MergeCollectionState keyId={1} collections={collections}>
        <MergeCollectionsView
          hostContainer={{ onCalloutCancel() {} }}
          collections={collections}
          dashboardId={4}
        />
      </MergeCollectionState>
    </EmbeddedTextsProvider>,
  );
  for (const name of ["Ports", "Capitals", "Coast"]) {
    await expect.element(page.getByRole("checkbox", { name })).toBeInTheDocument();
  }
});
