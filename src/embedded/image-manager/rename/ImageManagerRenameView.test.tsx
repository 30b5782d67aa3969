import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { EmbeddedTextsProvider } from "../../text/EmbeddedTextsContext.tsx";
import { loadEmbeddedTexts } from "../../text/embeddedTexts.ts";
import { ImageManagerRenameView } from "./ImageManagerRenameView.tsx";

const texts = await loadEmbeddedTexts("english");

test("a new name is typed on while the page draws the dialog anew, and keeps its ending", async () => {
  const draw = () => (
    <EmbeddedTextsProvider texts={texts}>
      <ImageManagerRenameView
        hostContainer={{ onCalloutCancel: () => {} }}
        imageNode={{ id: 1, name: "logo.svg", path: [] }}
        onRenamed={() => {}}
      />
    </EmbeddedTextsProvider>
  );
  const { rerender } = await render(draw());
  const field = page.getByRole("textbox");
  await expect.element(field).toHaveFocus();
  await userEvent.keyboard("ne");
  await rerender(draw());
  await userEvent.keyboard("w");
  await expect.element(field).toHaveValue("new.svg");
});
