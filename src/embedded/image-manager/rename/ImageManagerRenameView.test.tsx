import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { EmbeddedTextsProvider } from "../../text/EmbeddedTextsContext.tsx";
import { loadEmbeddedTexts } from "../../text/embeddedTexts.ts";
import { ImageManagerRenameView } from "./ImageManagerRenameView.tsx";

const texts = await loadEmbeddedTexts("english");

test("if the page redraws the dialog while the user types a name, neither the text nor the file extension is lost", async () => {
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
