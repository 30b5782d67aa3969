import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { Markup } from "./Markup.tsx";

const link = (address: string) =>
  `<a href="${address}" target="_blank" rel="noopener noreferrer">x</a>`;

test.each([
  ["Fish & chips < 5", "Fish &amp; chips &lt; 5"],
  ["Server Not Responding<br>", "Server Not Responding<br>"],
  ["<B>bold</B> and <ul><li>one</li></ul>", "<b>bold</b> and <ul><li>one</li></ul>"],
  ['<div onclick="x()"><i style="color:red" onclick="x()">a</i></div>', "<i>a</i>"],
  ['<img src="x" onerror="document.title=1">a<script>document.title=1</script>', "a"],
  ["<svg><style>a{}</style></svg><iframe>x</iframe><style>b{}</style>c", "c"],
  ['<a href="https://a.example/?b=1&amp;c=2">x</a>', link("https://a.example/?b=1&amp;c=2")],
  ['<a href="mailto:help@a.example">x</a>', link("mailto:help@a.example")],
  ['<a href=" java&#10;script:alert(1)">x</a>', "x"],
  ['<a href="data:text/html,x">x</a>', "x"],
])("%s", async (text, expected) => {
  const { container } = await render(<Markup text={text} />);
  expect(container.innerHTML).toBe(expected);
});
