import type { CSSProperties } from "react";
import { expect, onTestFinished, test } from "vitest";
import { cdp } from "vitest/browser";
import { render } from "vitest-browser-react";
import { Markup } from "./Markup.tsx";
import "./design.css";

const link = (address: string) =>
  `<a href="${address}" target="_blank" rel="noopener noreferrer">x</a>`;

test.each([
  ["Fish & chips < 5", "Fish &amp; chips &lt; 5"],
  ["<Region North> is locked, a<b and c>d", "&lt;Region North&gt; is locked, a&lt;b and c&gt;d"],
  ["Server Not Responding<br>", "Server Not Responding<br>"],
  ["<B>bold</B> and <ul><li>one</li></ul>", "<b>bold</b> and <ul><li>one</li></ul>"],
  ['<i style="color:red" onclick="x()">a</i>', "<i>a</i>"],
  ['<img src="x" onerror="x()">', '&lt;img src="x" onerror="x()"&gt;'],
  ["<script>x()</script><b", "&lt;script&gt;x()&lt;/script&gt;&lt;b"],
  ['<a href="https://a.example/?b=1&amp;c=2">x</a>', link("https://a.example/?b=1&amp;c=2")],
  ['<a href="mailto:help@a.example">x</a>', link("mailto:help@a.example")],
  ['<a href=" java&#10;script:alert(1)">x</a>', "x"],
  ['<a href="data:text/html,x">x</a>', "x"],
])(
  "a message keeps a few harmless tags and shows all others as text: %s",
  async (text, expected) => {
    const { container } = await render(<Markup text={text} />);
    expect(container.innerHTML).toBe(expected);
  },
);

test.each([
  ["<h3>News</h3><div>One</div><div><br></div>", "<h3>News</h3><div>One</div><div><br></div>"],
  ['<div onclick="x()"><o:p class="b">a</o:p><hr class="b"></div>', "<div>a<hr></div>"],
  [
    '<table border="1">\n<tr>\n<th colspan="2">a</th> </tr></table>',
    '<table><tbody><tr><th colspan="2">a</th></tr></tbody></table>',
  ],
  [
    '<img src="x" onerror="document.title=1">a<script>document.title=1</script>',
    '<img alt="" src="https://a.example/server/x">a',
  ],
  [
    '<img src="data:image/png;base64,AAAA" alt="Shop"><img src="javascript:alert(1)"><img src="data:text/html,x">',
    '<img alt="Shop" src="data:image/png;base64,AAAA">',
  ],
  ["<svg><style>a{}</style></svg><iframe>x</iframe><style>b{}</style>c", "c"],
  [
    "Sales <budget this year & margin < 5%, <b>always</b>",
    "Sales &lt;budget this year &amp; margin &lt; 5%, <b>always</b>",
  ],
  ["a <b", "a &lt;b"],
  ["<del>$19</del> <ins>$14</ins>", "<del>$19</del> <ins>$14</ins>"],
  [
    "P. Meier <p.meier@a.example> has a plan <https://a.example/?b=1>, <b>always</b>",
    "P. Meier &lt;p.meier@a.example&gt; has a plan &lt;https://a.example/?b=1&gt;, <b>always</b>",
  ],
  ["https://a.example/?b=1&region=2 &copy; 2026", "https://a.example/?b=1&amp;region=2 © 2026"],
  ['<a href="files/a.pdf">x</a>', link("https://a.example/server/files/a.pdf")],
  ['<a href="/a">x</a>', link("https://a.example/a")],
  ['<a href="#top">x</a><a href="javascript:alert(1)">y</a>', "xy"],
])(
  "rich text keeps its structure, but nothing that runs scripts or leaves the text: %s",
  async (text, expected) => {
    const { container } = await render(
      <Markup text={text} richTextBaseUrl="https://a.example/server" />,
    );
    expect(container.firstElementChild?.innerHTML).toBe(expected);
  },
);

/**
 * Each row has the markup of an editor, and the markup that is shown. Styles that could affect the rest of
 * the page are removed.
 */
test.each([
  [
    '<font color="#c00000" size="5" face="Arial">a</font>',
    '<font color="#c00000" size="5">a</font>',
  ],
  ['<p align="right">a</p><center>b</center>', '<p align="right">a</p><center>b</center>'],
  ['<p style="text-align:center;margin:-99px">a</p>', '<p style="text-align: center;">a</p>'],
  [
    '<b style="position:fixed;inset:0;z-index:9;background:url(//b.example/x) red;transform:scale(9)">a</b>',
    '<b style="background-color: red;">a</b>',
  ],
  ['<b style="color:var(--x);background:transparent">a</b>', "<b>a</b>"],
  ['<i style="font:italic 12px url(x)">a</i>', "<i>a</i>"],
  ['<i style="font-size:24px">a</i>', '<i style="font-size: min(1.5rem, 3rem);">a</i>'],
  ['<i style="font-size:900%">a</i>', '<i style="font-size: min(900%, 3rem);">a</i>'],
  [
    '<table><tr bgcolor="red" background="x"><td align="right">a</td></tr></table>',
    '<table><tbody><tr bgcolor="red"><td align="right">a</td></tr></tbody></table>',
  ],
  [
    '<a href="/a" style="color:red;display:block;position:fixed">x</a>',
    '<a href="https://a.example/a" target="_blank" rel="noopener noreferrer" style="color: red;">x</a>',
  ],
])(
  "rich text keeps colours, alignment and text sizes, but can't cover the page: %s",
  async (text, expected) => {
    const { container } = await render(
      <Markup text={text} richTextBaseUrl="https://a.example/server" />,
    );
    expect(container.firstElementChild?.innerHTML).toBe(expected);
  },
);

const DOT = `data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="400" height="100"/>`;

/** Each row has the attributes of an image, and its left edge, width and height within 200 pixels. */
test.each([
  ["", [0, 200, 50]],
  ['width="40"', [0, 40, 10]],
  ['width="50%" height="9"', [0, 100, 25]],
  ['style="width: 400px; height: 4px"', [0, 200, 2]],
  ['height="20"', [0, 80, 20]],
  ['width="40" align="right"', [160, 40, 10]],
  ['width="40" style="display: block; margin: 0 auto"', [80, 40, 10]],
  ['style="width: 40px; position: fixed; left: 90px; margin-left: 90px"', [0, 40, 10]],
])(
  "an image in rich text is never wider than the text, with the attributes '%s'",
  async (look, expected) => {
    const { container } = await render(
      <div style={{ inlineSize: 200, position: "relative" }}>
        <Markup text={`<img src='${DOT}' ${look}>`} richTextBaseUrl="https://a.example" />
      </div>,
    );
    const image = container.querySelector("img");
    await image?.decode();
    const { width, height } = image?.getBoundingClientRect() ?? {};
    expect([image?.offsetLeft, width, height]).toEqual(expected);
  },
);

test.each(["none", "active"])(
  "coloured text and images have a white background with `forced-colors: %s`",
  async (value) => {
    const features = [
      { name: "forced-colors", value },
      { name: "prefers-color-scheme", value: "dark" },
    ];
    await cdp().send("Emulation.setEmulatedMedia", { features });
    onTestFinished(async () => {
      await cdp().send("Emulation.setEmulatedMedia", { features: [] });
    });
    const dark = { "--color-surface": "#000000", color: "rgb(240, 240, 240)" };
    const { container } = await render(
      <div style={dark as CSSProperties}>
        <Markup text="<font color=red>a</font>" richTextBaseUrl="https://a.example" />
        <Markup
          text={`<b align=right>b</b><img src='${DOT}'>`}
          richTextBaseUrl="https://a.example"
        />
      </div>,
    );
    const image = container.querySelector("img") ?? container;
    expect(getComputedStyle(image).backgroundColor).toBe("rgb(255, 255, 255)");
    const looks = [...container.querySelectorAll(".rich-text")].map((text) => {
      const { backgroundColor, color } = getComputedStyle(text);
      return [backgroundColor, color];
    });
    expect(looks).toEqual([
      ["rgb(255, 255, 255)", "rgb(22, 35, 44)"],
      ["rgba(0, 0, 0, 0)", "rgb(240, 240, 240)"],
    ]);
  },
);

test("images in rich text take up their space before they have loaded", async () => {
  const text = `<img src="late.svg" alt="Our shop" width="200" height="100">`.repeat(6);
  const { container } = await render(<Markup text={text} richTextBaseUrl="https://a.example" />);
  const sizes = [...container.querySelectorAll("img")].map((img) => `${img.width} x ${img.height}`);
  expect(new Set(sizes)).toEqual(new Set(["200 x 100"]));
});

test("each paragraph and list item has the text direction of its own language", async () => {
  const text = "<p>Hello!</p><p>مرحبا!</p><ul><li>שלום!</li></ul>";
  const { container } = await render(<Markup text={text} richTextBaseUrl="https://a.example" />);
  const isSignLast = [...container.querySelectorAll("p, li")].map(({ firstChild }) => {
    const placeOf = (letter: number) => {
      const range = new Range();
      range.setStart(firstChild as Text, letter);
      range.setEnd(firstChild as Text, letter + 1);
      return range.getBoundingClientRect().x;
    };
    return placeOf((firstChild?.textContent?.length ?? 0) - 1) > placeOf(0);
  });
  expect(isSignLast).toEqual([true, false, false]);
  const { left, right } = container.getBoundingClientRect();
  const item = container.querySelector("li")?.getBoundingClientRect();
  expect([item?.left === left, item?.right === right]).toEqual([true, false]);
});

test.each(["<li>שלום</li>", "<li><p>שלום</p></li>"])(
  "a list item in a right-to-left language stays beside its number: %s",
  async (item) => {
    const text = `<ol><li>Hello</li>${item}</ol>`;
    const { container } = await render(<Markup text={text} richTextBaseUrl="https://a.example" />);
    const lefts = [...container.querySelectorAll("li")].map((each) => {
      const range = new Range();
      range.selectNodeContents(each.querySelector("p") ?? each);
      return range.getBoundingClientRect().left;
    });
    expect(lefts[1]).toBeCloseTo(lefts[0] ?? Number.NaN, 0);
  },
);
