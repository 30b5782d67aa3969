import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { Markup } from "./Markup.tsx";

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
])("a message: %s", async (text, expected) => {
  const { container } = await render(<Markup text={text} />);
  expect(container.innerHTML).toBe(expected);
});

test.each([
  ["<h3>News</h3><div>One</div><div><br></div>", "<h3>News</h3><div>One</div><div><br></div>"],
  ['<div onclick="x()"><font color="red">a</font><hr class="b"></div>', "<div>a<hr></div>"],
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
  ["<font color=red>a</font><o:p>b</o:p>", "ab"],
  ['<a href="files/a.pdf">x</a>', link("https://a.example/server/files/a.pdf")],
  ['<a href="/a">x</a>', link("https://a.example/a")],
  ['<a href="#top">x</a><a href="javascript:alert(1)">y</a>', "xy"],
])("a rich text: %s", async (text, expected) => {
  const { container } = await render(
    <Markup text={text} richTextBase="https://a.example/server" />,
  );
  expect(container.firstElementChild?.innerHTML).toBe(expected);
});
