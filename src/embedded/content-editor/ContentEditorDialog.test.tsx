import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { EmbeddedTextsProvider } from "../text/EmbeddedTextsContext.tsx";
import { loadEmbeddedTexts } from "../text/embeddedTexts.ts";
import { ContentEditor } from "./ContentEditor.tsx";
import { ContentEditorDialog } from "./ContentEditorDialog.tsx";
import "../styles/design.css";

async function open(content: string) {
  const texts = await loadEmbeddedTexts("english");
  const onSave = vi.fn();
  const hostContainer = { onCalloutCancel: vi.fn(), addDialog: vi.fn(), getEl: vi.fn() };
  await render(
    <EmbeddedTextsProvider texts={texts}>
      <div style={{ display: "flex", blockSize: 600 }}>
        <ContentEditorDialog content={content} onSave={onSave} hostContainer={hostContainer} />
      </div>
    </EmbeddedTextsProvider>,
  );
  await expect.element(page.getByRole("textbox", { name: "Text" })).toBeVisible();
  return {
    hostContainer,
    choose: async (mode: string) => {
      await userEvent.click(page.getByRole("combobox", { name: "Mode" }));
      await userEvent.click(page.getByRole("option", { name: mode }));
    },
    type: async (name: string, text: string) => {
      await userEvent.click(page.getByRole("textbox", { name }));
      await userEvent.keyboard(text);
    },
    saved: () => onSave.mock.lastCall?.[0],
    confirm: async () => {
      await userEvent.click(page.getByRole("button", { name: "OK" }));
      return onSave.mock.lastCall?.[0];
    },
  };
}

const STYLED = "<DIV class=note style='color:red'>Mind  the gap</DIV>\r\n<!-- since May -->";

test("markup is saved unchanged after the user has only looked at it in all modes", async () => {
  const dialog = await open(STYLED);
  for (const mode of ["Edit Code", "Preview", "Plain Text", "Edit Text"]) await dialog.choose(mode);
  await userEvent.click(page.getByRole("textbox", { name: "Text" }));
  expect(await dialog.confirm()).toBe(STYLED);
});

test.each([
  ["Edit Text", "Text"],
  ["Edit Code", "Code"],
])(
  'after typing and deleting a letter in "%s", the user can cancel without a question',
  async (mode, name) => {
    const dialog = await open("<p>Mind the gap</p>\r\n<p>since May</p>");
    await dialog.choose(mode);
    await dialog.type(name, "a{Backspace}");
    await userEvent.click(page.getByRole("button", { name: "Cancel" }));
    expect(dialog.hostContainer.onCalloutCancel).toHaveBeenCalledOnce();
  },
);

test("a link in the preview opens in a new tab, whatever its target is", async () => {
  const opened = vi.spyOn(window, "open").mockReturnValue(null);
  const dialog = await open('<p><a href="https://example.com/" target="_self">More</a></p>');
  await dialog.choose("Preview");
  await userEvent.click(page.getByText("More"));
  expect(opened).toHaveBeenCalledExactlyOnceWith("https://example.com/", "_blank", "noopener");
});

test.each([
  { way: "Enter", act: () => userEvent.keyboard("{Enter}"), isSet: true },
  { way: "OK", act: () => {}, isSet: true },
  { way: "a click into the text", act: () => userEvent.click(page.getByText("Less")), isSet: true },
  { way: "Escape", act: () => userEvent.keyboard("{Escape}"), isSet: false },
  {
    way: "Cancel",
    act: () => userEvent.click(page.getByRole("button", { name: "Cancel" }).first()),
    isSet: false,
  },
])("$way closes the link field (sets the link: $isSet)", async ({ act, isSet }) => {
  const dialog = await open("<p>More</p><p>Less</p>");
  await userEvent.dblClick(page.getByText("More"));
  await userEvent.click(page.getByRole("button", { name: "Link", exact: true }));
  const text = page.getByRole("textbox", { name: "Text" }).element();
  const { top } = text.getBoundingClientRect();
  await userEvent.keyboard("<example.com/new>\u200b ");
  await act();
  // The text must not move when the link field opens or closes. Otherwise, a click would hit another line.
  expect(text.getBoundingClientRect().top).toBe(top);
  const saved = await dialog.confirm();
  expect(saved.includes('href="https://example.com/new"')).toBe(isSet);
  expect(dialog.hostContainer.onCalloutCancel).toHaveBeenCalledOnce();
});

test("a link without selected words shows its address", async () => {
  const dialog = await open("<p>More: </p>");
  await dialog.type("Text", "{End}");
  await userEvent.click(page.getByRole("button", { name: "Link", exact: true }));
  await userEvent.keyboard("https://example.com/{Enter} today");
  expect(await dialog.confirm()).toMatch(
    /href="https:\/\/example.com\/".*>https:\/\/example.com\/<\/a> today/,
  );
});

test("while the link address is invalid, OK and a change of mode lead back to it", async () => {
  const dialog = await open("<p>More: </p>");
  await dialog.type("Text", "{End}");
  await userEvent.click(page.getByRole("button", { name: "Link", exact: true }));
  await userEvent.keyboard("see the wiki");
  const address = page.getByRole("textbox", { name: "Address" });
  expect(await dialog.confirm()).toBeUndefined();
  await expect.element(address).toHaveFocus();
  await dialog.choose("Preview");
  await expect.element(address).toHaveFocus();
  await userEvent.keyboard("{Escape}");
  expect(await dialog.confirm()).toBe("<p>More: </p>");
});

test.each([
  ["with the cursor in one item", ""],
  ["with everything selected", "{Control>}a{/Control}"],
])("the quote button quotes a whole list, and then restores it: %s", async (_, keys) => {
  const dialog = await open("<ul><li><p>One</p></li><li><p>Two</p></li></ul>");
  await userEvent.click(page.getByText("Two"));
  if (keys) await userEvent.keyboard(keys);
  const quote = page.getByRole("button", { name: "Quote" });
  await userEvent.click(quote);
  await dialog.confirm();
  expect(dialog.saved()).toMatch(/^<blockquote><ul>.*One.*Two.*<\/ul><\/blockquote>$/s);
  await userEvent.click(quote);
  expect(await dialog.confirm()).toMatch(/^<ul>.*One.*Two.*<\/ul>$/s);
});

test("before a change that would lose markup, the user must confirm a warning", async () => {
  const dialog = await open(STYLED);
  await dialog.type("Text", "{End}!");
  await expect.element(page.getByRole("alert")).toHaveTextContent("<div>, class");
  expect(await dialog.confirm()).toBe(STYLED);
  await userEvent.click(page.getByRole("button", { name: "Edit Anyway" }));
  await userEvent.keyboard("{End}!");
  expect(await dialog.confirm()).toContain("the gap!");
});

test("if a link would lose markup, the warning appears before the user types the address", async () => {
  await open(STYLED);
  const link = page.getByRole("button", { name: "Link", exact: true });
  await userEvent.click(link);
  const address = page.getByRole("textbox", { name: "Address" });
  await expect.element(address).not.toBeInTheDocument();
  await userEvent.click(page.getByRole("button", { name: "Edit Anyway" }));
  await userEvent.click(link);
  await expect.element(address).toHaveFocus();
});

test.each([
  [
    "that of a heading, though a paragraph keeps the same one",
    '<h2 style="color: red">One</h2><p><span style="color: red">Two</span></p>',
  ],
  ["that of the whole page", '<html><body style="color: red"><p>One</p></body></html>'],
])("the warning mentions a colour that would be lost: %s", async (_, content) => {
  const dialog = await open(content);
  await dialog.type("Text", "{End}!");
  await expect.element(page.getByRole("alert")).toHaveTextContent("color");
});

test("changes in one editor appear in the other, and Escape asks before discarding them", async () => {
  const dialog = await open(
    "<ul><li>One</li></ul><table><tbody><tr><td>Two</td></tr></tbody></table>",
  );
  await userEvent.click(page.getByText("One"));
  await userEvent.keyboard("{End}!{Escape}");
  await userEvent.click(page.getByRole("button", { name: "Keep Editing" }));
  expect(dialog.hostContainer.onCalloutCancel).not.toHaveBeenCalled();
  await dialog.choose("Edit Code");
  await dialog.type("Code", "{Control>}{End}{/Control}<p>Three</p>");
  await dialog.choose("Edit Text");
  await expect.element(page.getByText("Three")).toBeVisible();
  expect(await dialog.confirm()).toMatch(
    /^<ul><li>One!<\/li><\/ul><table><tbody><tr><td>Two<\/td><\/tr><\/tbody><\/table><p>Three<\/p>/,
  );
});

test("if the user stays after pressing Escape in the preview, they can continue with the mouse", async () => {
  const dialog = await open("<p>One</p>");
  await dialog.type("Text", "{End}!");
  await dialog.choose("Preview");
  await userEvent.keyboard("{Escape}");
  await userEvent.click(page.getByRole("button", { name: "Keep Editing" }));
  expect(dialog.hostContainer.onCalloutCancel).not.toHaveBeenCalled();
  await dialog.choose("Edit Text");
  expect(await dialog.confirm()).toBe("<p>One!</p>");
});

async function paste(markup: string, file?: File, kind = "text/html") {
  const text = page.getByRole("textbox", { name: "Text" });
  await userEvent.click(text);
  const clipboardData = new DataTransfer();
  clipboardData.setData(kind, markup);
  if (file) clipboardData.items.add(file);
  const event = { clipboardData, bubbles: true, cancelable: true };
  text.element().dispatchEvent(new ClipboardEvent("paste", event));
  return () => text.element().querySelector<HTMLImageElement>("img[src]");
}

test("an image wider than the text keeps its aspect ratio, and has an outline when selected", async () => {
  await open("<p>One</p>");
  const size = `width="3000" height="1500"`;
  const svg = `data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg' ${size.replaceAll('"', "'")}/>`;
  const find = await paste(`<img src="${svg}" ${size}>`);
  await expect.poll(() => find()?.naturalWidth).toBe(3000);
  const image = find() ?? new Image();
  expect(image.width).toBeLessThan(innerWidth);
  expect(image.width / image.height).toBeCloseTo(2, 1);
  await userEvent.click(image);
  await expect.poll(() => getComputedStyle(find() ?? image).outlineStyle).toBe("solid");
});

test.each([
  ["300", 300],
  ["100%", expect.any(Number)],
])(
  "an image of one pixel that is stretched to a line keeps its size: %s wide",
  async (givenWidth, width) => {
    const dot = `data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg' width='1' height='1'/>`;
    await open(`<p>One</p><p><img src="${dot}" width="${givenWidth}" height="4"></p>`);
    const text = page.getByRole("textbox", { name: "Text" }).element();
    const image = text.querySelector<HTMLImageElement>("img[src]");
    await expect.poll(() => image?.naturalWidth).toBe(1);
    expect([image?.width, image?.height]).toEqual([width, 4]);
  },
);

/** Pastes an image as Safari does, with an address that is only valid in this page. */
async function pastePicture(canvas: OffscreenCanvas) {
  return paste(`<img src="${URL.createObjectURL(await canvas.convertToBlob())}">`);
}

/** Draws an image. In a photo, neighbouring pixels differ. */
function drawDots(width: number, height: number, isPhoto: boolean) {
  const canvas = new OffscreenCanvas(width, height);
  const dots = new ImageData(width, height);
  for (let i = 0; i < dots.data.length; i += 1) {
    dots.data[i] = i % 4 === 3 ? 255 : isPhoto ? Math.random() * 256 : 90;
  }
  canvas.getContext("2d")?.putImageData(dots, 0, 0);
  return canvas;
}

async function takePhoto(): Promise<File> {
  const photo = await drawDots(2400, 1800, true).convertToBlob();
  return new File([photo], "image.png", { type: photo.type });
}

test("a pasted image with a temporary address is saved as data, so that other users see it", async () => {
  const dialog = await open("<p>One</p>");
  const findImage = await pastePicture(drawDots(3, 2, false));
  await expect.poll(() => findImage()?.src).toMatch(/^data:image/);
  expect(await dialog.confirm()).not.toContain("blob:");
  expect([findImage()?.naturalWidth, findImage()?.naturalHeight]).toEqual([3, 2]);
});

test.each([
  { what: "photo is reduced for phones", isPhoto: true, kind: "data:image/jpeg", width: 1632 },
  { what: "screenshot keeps all its pixels", isPhoto: false, kind: "data:image/png;", width: 2400 },
])("a pasted $what", async ({ isPhoto, kind, width }) => {
  await open("<p>One</p>");
  const findImage = await pastePicture(drawDots(2400, 1800, isPhoto));
  await expect.poll(() => findImage()?.src.slice(0, 15)).toBe(kind);
  await expect.poll(() => findImage()?.naturalWidth).toBe(width);
});

test("a pasted image is saved even if the user saves at once", async () => {
  const dialog = await open("<p>One</p>");
  await pastePicture(drawDots(2400, 1800, true));
  const button = page.getByRole("button", { name: "OK" }).element();
  if (button instanceof HTMLElement) button.click();
  await expect.poll(() => dialog.saved()?.slice(0, 23)).toBe('<p>One<img src="data:im');
});

/** An image from a word processor, which refers to a file on the user's computer. */
const OWN_FILE = `<p class=MsoNormal><!--[if !vml]--><img width=3 height=2
  src="file:///C:/Users/anna/AppData/Local/Temp/clip_image002.png"><!--[endif]--></p>`;

test("pasted images and links that refer to the user's computer are removed", async () => {
  const dialog = await open("<p>One</p>");
  await paste(`${OWN_FILE}<p><a href="file:///C:/Users/anna/plan.xlsx">Two</a></p>`);
  const saved = await dialog.confirm();
  expect(saved).toContain("Two");
  expect(saved).not.toMatch(/<img|anna/);
});

const writePoint = (level: number, bullet: string, text: string) =>
  `<p class=MsoListParagraph style='text-indent:-18.0pt;mso-list:l0 level${level} lfo1'><![if !supportLists]><span
  style='mso-list:Ignore'>${bullet}&nbsp; </span><![endif]>${text}<o:p></o:p></p>\n`;

test.each([
  {
    what: "superscript and subscript stay",
    markup: `<p>1,234<sup>1</sup> m<span style="vertical-align: super">2</span> CO<sub>2</sub></p>`,
    is: "<p>1,234<sup>1</sup> m<span><sup>2</sup></span> CO<sub>2</sub>!</p>",
  },
  {
    what: "text from dark pages and cells is readable on white",
    markup: `<h2><span style="color: oklch(0.95 0.01 240)">One</span></h2>
      <p style="color: white"><span style="background: #0d1117">Two</span></p>
      <p><span style="color: white; background: #0d1117">Three</span></p>
      <table><tr><td style="background: navy"><span style="color: white">Four</span></td></tr></table>
      <p><span style="color: orange; background: transparent">Five</span></p>`,
    is:
      "<h2><span>One</span></h2><p><span>Two</span></p>" +
      '<p><span style="background-color: rgb(13, 17, 23); color: white;">Three</span></p>' +
      '<table border="1" cellspacing="0" cellpadding="4"><tbody><tr><td><span>Four</span></td></tr></tbody></table>' +
      '<p><span style="background-color: transparent; color: orange;">Five!</span></p>',
  },
  {
    what: "a table with a caption has borders",
    markup: "<p>One</p><table><caption>Two</caption><tr><td>Three</td></tr></table><p>Four</p>",
    is:
      '<p>One</p><p>Two</p><table border="1" cellspacing="0" cellpadding="4"><tbody><tr><td>Three</td></tr></tbody></table>' +
      "<p>Four!</p>",
  },
  {
    what: "words keep the colours of a mail program",
    markup: '<div>Not <font color="#ff0000">today <font size="4">please</font></font></div>',
    is: '<p>Not <span style="color: rgb(255, 0, 0);">today please!</span></p>',
  },
  {
    what: "empty lines between paragraphs are neither lost nor doubled",
    markup: `<b style="font-weight: normal"><p>One</p><br><br><ul><li><p>Two</p></li></ul><br><p>Three</p></b>
      <br class="Apple-interchange-newline">`,
    is: "<p>One</p><p><br></p><p><br></p><ul><li>Two</li></ul><p><br></p><p>Three!</p>",
  },
  {
    what: "an empty last line stays, and an invisible line break is removed",
    markup: "<p>One<br><br></p><p>Two<br></p><p>Three</p>",
    is: "<p>One<br><br></p><p>Two</p><p>Three!</p>",
  },
  {
    what: "an empty line of a word processor is one line high",
    markup: "<p>One</p>\n<p><br/>\n\n</p>\n<p>Two</p>",
    is: "<p>One</p><p><br></p><p>Two!</p>",
  },
  {
    what: "arrows and smileys in the font Wingdings become real characters",
    markup: `<p class=MsoNormal>Sold out <span style='font-family:Wingdings;mso-char-type:symbol'><span
      style='mso-symbol-font-family:Wingdings'>à</span></span> order <span style='font-family: Wingdings'>J</span></p>`,
    is: "<p>Sold out → order ☺!</p>",
  },
  {
    what: "emojis that a chat shows as images become characters",
    markup: `<span>Done <img alt="👍🏽" class="emoji" style="background-position: -60px 0"
      src="data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7"></span>`,
    is: "<p>Done 👍🏽!</p>",
  },
  {
    what: "bullets of a word processor become a list, and numbers stay text",
    markup:
      writePoint(1, "·", "One") +
      writePoint(3, "ü", "Two") +
      writePoint(2, "o", "Three") +
      writePoint(1, "·", "Four") +
      writePoint(1, "7.", "Five") +
      writePoint(2, "o", "Six") +
      writePoint(2, "o", "Seven"),
    is:
      "<ul><li>One<ul><li>Two</li><li>Three</li></ul></li><li>Four</li></ul>" +
      "<p><span>7.&nbsp; </span>Five</p><ul><li>Six</li><li>Seven!</li></ul>",
  },
])("when pasting from another program, $what", async ({ markup, is }) => {
  const dialog = await open("");
  await paste(markup);
  await userEvent.keyboard("!");
  expect(await dialog.confirm()).toBe(is);
});

test("in pasted plain text, only an empty line starts a new paragraph", async () => {
  const dialog = await open("<ul><li>For</li></ul>");
  await paste(" Anna\r\n<5 %\r\n\r\n\r\nThanks \r\n", undefined, "text/plain");
  await userEvent.keyboard("a lot!");
  expect(await dialog.confirm()).toBe(
    "<ul><li><p>For Anna<br>&lt;5 %</p><p>Thanks a lot!</p></li></ul>",
  );
});

test("text copied as plain text keeps its lines, list items and cells", async () => {
  const cells = "<tr><td>Antwerp</td><td>1,200</td></tr><tr><td>Porto</td><td>900</td></tr>";
  await open(
    `<h2>Hours</h2><p>From 12<br>to 18</p><ul><li>Lille<ul><li>Nord</li></ul></li><li>Lyon</li></ul><table>${cells}</table>`,
  );
  const text = page.getByRole("textbox", { name: "Text" });
  const copy = () => {
    const clipboardData = new DataTransfer();
    text.element().dispatchEvent(new ClipboardEvent("copy", { clipboardData, bubbles: true }));
    return clipboardData.getData("text/plain");
  };
  await userEvent.click(text);
  await userEvent.keyboard("{ControlOrMeta>}a{/ControlOrMeta}");
  expect(copy()).toBe("Hours\n\nFrom 12\nto 18\n\nLille\nNord\nLyon\n\nAntwerp\t1,200\nPorto\t900");
  await userEvent.dragAndDrop(page.getByText("Antwerp"), page.getByText("Porto"));
  expect(copy()).toBe("Antwerp\nPorto");
});

test.each([
  ["without other content", ""],
  ["with its name, as from a folder on a Mac", "image.png"],
  ["with markup that refers to the file", OWN_FILE],
  [
    "with markup that refers to an image of another page",
    '<img src="blob:https://chat.example.com/7f3a">',
  ],
])("a photo pasted as a file is reduced for phones: %s", async (_, markup) => {
  const dialog = await open("<p>One</p>");
  const findImage = await paste(markup, await takePhoto());
  await expect.poll(() => findImage()?.src.slice(0, 15)).toBe("data:image/jpeg");
  expect(await dialog.confirm()).toMatch(/^<p>One<img src="data:image\/jpeg[^>]*><\/p>$/);
});

test.each([
  { what: "a photo is inserted", files: [takePhoto], is: /^<p><img src="data:image[^>]*>One</ },
  {
    what: "several photos are inserted",
    files: [takePhoto, takePhoto],
    is: /^<p>(<img src="data:image[^>]*>){2}One</,
  },
  {
    what: "a file that isn't an image changes nothing",
    files: [() => new File(["%PDF"], "plan.pdf", { type: "application/pdf" })],
    is: /^<p>One</,
  },
])("when dropping files into the text, $what, and the page stays open", async ({ files, is }) => {
  const dialog = await open("<p>One</p><p>Two</p>");
  const dataTransfer = new DataTransfer();
  for (const take of files) dataTransfer.items.add(await take());
  const line = page.getByText("One").element();
  const { left: clientX, top } = line.getBoundingClientRect();
  const place = { clientX, clientY: top + 5, bubbles: true, cancelable: true };
  expect(line.dispatchEvent(new DragEvent("drop", { ...place, dataTransfer }))).toBe(false);
  expect(await dialog.confirm()).toMatch(is);
});

test("a pasted photo that the browser can't draw is removed", async () => {
  const dialog = await open("<p>One</p>");
  const findImage = await paste("", new File(["heic"], "photo.heic", { type: "image/heic" }));
  await expect.poll(findImage).toBeNull();
  await userEvent.keyboard("!");
  expect(await dialog.confirm()).toBe("<p>One!</p>");
});

const DOT = "data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7";
const BLANK = "<p>One</p><p><br></p><p>Two</p>";

test.each([
  {
    from: "a typed empty line",
    content: "<p>One</p>",
    keys: "{End}{Enter}{Enter}Two",
    is: BLANK,
  },
  {
    from: "an empty line that was there before",
    content: BLANK,
    keys: "{End}!",
    is: BLANK.replace("One", "One!"),
  },
  {
    from: "a typed empty last line",
    content: "<p>One</p>",
    keys: "{End}{Shift>}{Enter}{/Shift}",
    is: "<p>One<br><br></p>",
  },
  {
    from: "an empty last line that was there before",
    content: "<p>One<br><br></p>",
    keys: "{ArrowUp}{End}!",
    is: "<p>One!<br><br></p>",
  },
  {
    from: "bold text without a useless <span> around it",
    content: "<p><span><strong>One</strong></span></p>",
    keys: "{End}!",
    is: "<p><strong>One!</strong></p>",
  },
  {
    from: "several spaces in a row",
    content: "<p>One</p>",
    keys: "{End}   1 {Enter}  Two. {Control>}b{/Control} 2",
    is: "<p>One&nbsp;&nbsp; 1 </p><p>&nbsp; Two. <strong>&nbsp;2</strong></p>",
  },
  {
    from: "a centred line",
    content: '<p style="text-align: center;">One</p>',
    keys: "{End}!",
    is: '<p style="text-align: center;">One!</p>',
  },
  {
    from: "text that another editor has underlined and highlighted",
    content: `<p><ins>One</ins> <span style="text-decoration: underline; background: yellow">two</span></p>`,
    keys: "{End}!",
    is: '<p><u>One</u> <span style="background-color: yellow;"><u>two!</u></span></p>',
  },
  {
    from: "a table with a separate header from another editor",
    content:
      "<table><thead><tr><th>One</th></tr></thead><tbody><tr><td>Two</td></tr></tbody></table>",
    keys: "{End}!",
    is: "<table><tbody><tr><th>One!</th></tr><tr><td>Two</td></tr></tbody></table>",
  },
  {
    from: "an image with the size and position from another editor",
    content: `<p>One <img src="${DOT}" width="800" height="600" style="float: right; width: 40px; height: auto"></p>`,
    keys: "{End}!",
    is: `<p>One <img align="right" src="${DOT}" width="40">!</p>`,
  },
  {
    from: "the lines around a table, without an additional one",
    content: "<p>One<table><tbody><tr><td>Two</td></tr></tbody></table>Three</p>",
    keys: "{End}!",
    is: "<p>One!</p><table><tbody><tr><td>Two</td></tr></tbody></table><p>Three</p>",
  },
])("after an edit, the saved markup contains $from", async ({ content, keys, is }) => {
  const dialog = await open(content);
  await userEvent.click(page.getByText("One"));
  await userEvent.keyboard(keys);
  expect(await dialog.confirm()).toBe(is);
});

const UNSAFE = `<img src="/unseen.png" onerror="run()"><svg onload="run()"></svg><script>run()</script>
  <iframe srcdoc="<script>parent.run()</script>"></iframe><a href="javascript:run()">Go</a>`;

test("no mode runs scripts in the markup, and plain text doesn't load images either", async () => {
  const run = vi.fn();
  vi.stubGlobal("run", run);
  const plain = await render(<ContentEditor initialContent={UNSAFE} currentMode="viewplaintext" />);
  await expect.element(page.getByText("Go")).toBeVisible();
  await new Promise((resolve) => setTimeout(resolve, 200));
  const loaded = performance.getEntriesByType("resource").map(({ name }) => name);
  expect(loaded.filter((name) => name.includes("unseen.png"))).toEqual([]);
  await plain.unmount();

  const dialog = await open(UNSAFE);
  await dialog.choose("Edit Code");
  await dialog.choose("Preview");
  await userEvent.click(page.getByText("Go"));
  expect(run).not.toHaveBeenCalled();
  vi.unstubAllGlobals();
});

test("the user can't type in the preview, but can in the editor after it", async () => {
  const dialog = await open("<p>One</p>");
  await dialog.choose("Preview");
  await userEvent.click(page.getByText("One", { exact: true }));
  await userEvent.keyboard("{End}?");
  await dialog.choose("Edit Code");
  await dialog.choose("Preview");
  await dialog.choose("Edit Text");
  await dialog.type("Text", "{End}!");
  expect(await dialog.confirm()).toBe("<p>One!</p>");
});

test("Enter in the code editor's search panel doesn't save the dialog", async () => {
  const dialog = await open("<p>One</p>");
  await dialog.choose("Edit Code");
  await dialog.type("Code", "{Control>}f{/Control}");
  for (const part of [
    page.getByRole("button", { name: "next" }),
    page.getByRole("checkbox", { name: "match case" }),
  ]) {
    await userEvent.click(part);
    await userEvent.keyboard("{Enter}");
  }
  expect(dialog.hostContainer.onCalloutCancel).not.toHaveBeenCalled();
});
