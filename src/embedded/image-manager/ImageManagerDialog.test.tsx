import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { EmbeddedTextsProvider } from "../text/EmbeddedTextsContext.tsx";
import { loadEmbeddedTexts } from "../text/embeddedTexts.ts";
import { ImageManagerDialog } from "./ImageManagerDialog.tsx";

const texts = await loadEmbeddedTexts("english");
beforeEach(() => {
  vi.stubGlobal("RuntimeConfig", {
    getInitData: () => ({ get: () => undefined }),
    getAPIUrl: (path: string) => `/server/${path}`,
  });
});
afterEach(() => vi.unstubAllGlobals());

const images = ["a.png", "b.png", "c.png", "d.png"].map((name) => ({ name }));
const library = { children: [{ name: "Logos", children: images }] };

const open = (hostContainer: object, width: number, onSave = vi.fn()) =>
  render(
    <EmbeddedTextsProvider texts={texts}>
      <div className="embedded-view" style={{ width, height: 500 }}>
        <ImageManagerDialog hostContainer={hostContainer as never} onSave={onSave} />
      </div>
    </EmbeddedTextsProvider>,
  );

test("the user can find and select an image with the keyboard alone", async () => {
  vi.stubGlobal("fetch", async () => Response.json(library));
  const onSave = vi.fn();
  const onCalloutCancel = vi.fn();
  await open({ onCalloutCancel }, 400, onSave);
  await expect.element(page.getByRole("button", { name: "Logos" })).toBeVisible();
  // While the search field contains text, neither key confirms or closes the dialog.
  await page.getByRole("searchbox").click();
  await userEvent.keyboard("logos{Enter}{Escape}");
  expect(onCalloutCancel).not.toHaveBeenCalled();
  await page.getByRole("searchbox").click();
  await userEvent.keyboard("logos");
  page.getByRole("button", { name: "Logos" }).element().focus();
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByRole("searchbox")).toHaveValue("");
  await expect.element(page.getByRole("region", { name: "Logos" })).toHaveFocus();
  // There are two images in a row, so the arrow keys lead to the third one.
  await userEvent.keyboard("{ArrowRight}{ArrowDown}{Enter}");
  // Tab leaves the list, and doesn't lead through the other images.
  await userEvent.keyboard("{Tab}{Enter}");
  await expect.poll(() => onCalloutCancel.mock.calls.length).toBe(1);
  expect(onSave).toHaveBeenCalledWith("Logos/c.png", "/server/UploadedImages/Logos%2Fc.png");
});

test("images are only deleted after the user has confirmed it", async () => {
  const deleted: unknown[] = [];
  vi.stubGlobal("fetch", async (_: string, { method, body }: { method: string; body: string }) => {
    if (method !== "DELETE") return Response.json({ children: images });
    deleted.push(JSON.parse(body));
    return Response.json(true);
  });
  await open({}, 600);
  await page.getByRole("button", { name: texts.SELECT_SEVERAL }).click();
  await page.getByText("a.png").click();
  // After "No", the image is still selected.
  for (const answer of ["No", "Yes"]) {
    await page.getByRole("button", { name: texts.DELETE }).click();
    await expect.element(page.getByRole("alertdialog")).toHaveTextContent("a.png");
    expect(deleted).toEqual([]);
    await page.getByRole("button", { name: answer }).click();
  }
  await expect.poll(() => deleted).toEqual([[{ path: [], name: "a.png" }]]);
  await expect.element(page.getByRole("button", { name: texts.DELETE })).not.toBeInTheDocument();
});

test("only images in the visible part of the list load", async () => {
  const many = Array.from({ length: 60 }, (_, index) => ({ name: `${index + 1}.png` }));
  vi.stubGlobal("fetch", async () => Response.json({ children: many }));
  await open({}, 600);
  const hasImage = (name: string) =>
    page.getByTitle(name, { exact: true }).element().querySelector("img") !== null;
  await expect.poll(() => [hasImage("1.png"), hasImage("60.png")]).toEqual([true, false]);
  page.getByTitle("60.png").element().scrollIntoView();
  await expect.poll(() => [hasImage("1.png"), hasImage("60.png")]).toEqual([false, true]);
});
