import axe from "axe-core";
import { expect, onTestFinished, test } from "vitest";
import { cdp } from "vitest/browser";
import { render } from "vitest-browser-react";
import { contrastRatio, parseColor } from "../../shared/charts/colors.ts";
import { loadTexts } from "../../shared/text/texts.ts";
import { Showcase } from "../../shared/ui/showcase/Showcase.tsx";
import { TextsProvider } from "../../shared/ui/TextsContext.tsx";
import { applyServerStyles } from "./serverColors.ts";
import "../../shared/ui/design.css";

const texts = await loadTexts("english");

const DARK = `
  .primary-background-color { background-color: #12294d; }
  .primary-section { background-color: #0d1f3c; color: #e8eefb; }
  .primary-header { background-color: #1b3a6b; color: #ffffff; }
  .primary-font-color { color: #e8eefb; }
  .primary-alternate-font-color { color: #ffffff; }
  .secondary-background-color { background-color: #f2b84b; }
  .secondary-font-color { color: #1d1600; }`;

/** Some servers' style sheets set only a few colours, or write them in unusual ways. */
const THEMES = {
  "a dark theme": DARK,
  "only yellow buttons": ".secondary-background-color { background: #ffd400; }",
  "dark backgrounds without text colours":
    ".primary-background-color, .primary-section { background: black; }",
  "light texts without backgrounds":
    ".primary-font-color, .primary-alternate-font-color, .secondary-font-color { color: white; }",
  "translucent backgrounds": `
    .primary-section, .primary-header { background-color: rgb(0 0 0 / 5%); }
    .primary-header, .primary-section { color: white; }
    .primary-background-color { background-color: rgb(255 255 255 / 0%); }
    .secondary-background-color { background-color: rgb(0 40 90 / 12%); color: white; }`,
  "gradients for one of the user's themes": `
    .orvanelight .primary-background-color { background: linear-gradient(#123, #012); }
    .orvanelight :is(.primary-font-color, .secondary-font-color) { color: #fff; }`,
};

async function show() {
  document.documentElement.classList.add("orvanelight");
  // Without animations, no colour is still fading during the check.
  document.documentElement.style.setProperty("--quick", "0ms");
  document.documentElement.style.setProperty("--calm", "0ms");
  const { container } = await render(
    <TextsProvider texts={texts}>
      <Showcase texts={texts} />
      <section className="primary-section">
        <p className="primary-font-color">Places nearby</p>
      </section>
      <section className="message-box primary-background-color primary-alternate-font-color">
        <h2 className="secondary-font-color orvane-dialog-title">Lost Connection</h2>
        <p>Sign in again?</p>
      </section>
      <section className="widget-placeholder paper" style={{ background: "var(--color-surface)" }}>
        <p className="primary-font-color">Benelux</p>
        <p style={{ color: "var(--color-accent)" }}>Sales</p>
        <p className="secondary-background-color secondary-font-color">This year</p>
        <p className="primary-header">Dashboard Links</p>
      </section>
    </TextsProvider>,
  );
  return container;
}

function apply(css: string): () => void {
  const remove = applyServerStyles(css);
  onTestFinished(remove);
  return remove;
}

/** Returns the elements whose text has too little contrast, as far as axe can tell. */
async function findUnreadable(container: Element): Promise<readonly string[]> {
  const { incomplete, violations } = await axe.run(
    // The text of a `select` is invisible. The element above it shows the choice.
    { include: container, exclude: [".select-input"] },
    { runOnly: ["color-contrast"] },
  );
  // If a text has the same colour as its background, axe assumes that it is hidden on purpose.
  const vanished = incomplete.flatMap(({ nodes }) =>
    nodes.filter(({ any }) => any.some(({ data }) => data?.messageKey === "equalRatio")),
  );
  const hard = violations.flatMap(({ nodes }) => nodes);
  return [...hard, ...vanished].map(({ html }) => html);
}

test.each(Object.entries(THEMES))("all texts are readable with %s", async (_, css) => {
  const container = await show();
  apply(css);
  expect(await findUnreadable(container)).toEqual([]);
});

test.each(["light", "dark"])(
  "the %s colours of a high-contrast mode take precedence over a server's style sheet",
  async (scheme) => {
    const features = [
      { name: "forced-colors", value: "active" },
      { name: "prefers-color-scheme", value: scheme },
    ];
    await cdp().send("Emulation.setEmulatedMedia", { features });
    onTestFinished(async () => {
      await cdp().send("Emulation.setEmulatedMedia", { features: [] });
    });
    const container = await show();
    const look = () =>
      [...container.querySelectorAll("*")].map((element) => {
        const { backgroundColor, color } = getComputedStyle(element);
        return [element.className, backgroundColor, color];
      });
    const before = look();
    apply(DARK);
    expect(look()).toEqual(before);
    expect(await findUnreadable(container)).toEqual([]);
  },
);

test("users who prefer more contrast see clear edges with a server's colours, too", async () => {
  const features = [{ name: "prefers-contrast", value: "more" }];
  await cdp().send("Emulation.setEmulatedMedia", { features });
  onTestFinished(async () => {
    await cdp().send("Emulation.setEmulatedMedia", { features: [] });
  });
  const container = await show();
  apply(DARK);
  for (const place of [container, ...container.querySelectorAll(".primary-section, .paper")]) {
    const row = document.createElement("p");
    row.style.cssText = "color: var(--color-line); background: var(--color-surface)";
    place.append(row);
    const { backgroundColor, color } = getComputedStyle(row);
    const [edge, ground] = [parseColor(color), parseColor(backgroundColor)];
    expect(edge && ground && contrastRatio(edge, ground)).toBeGreaterThan(3);
  }
});

test("a server's style sheet recolours everything except white paper, and can be removed again", async () => {
  const container = await show();
  const bar = document.createElement("meta");
  bar.name = "theme-color";
  document.head.append(bar);
  onTestFinished(() => bar.remove());
  const look = (selector: string) =>
    [...container.querySelectorAll(selector)].map((element) => {
      const { backgroundColor, color, colorScheme } = getComputedStyle(element);
      return [element.className, backgroundColor, color, colorScheme];
    });
  apply("")();
  const [plain, paper, light] = [look("*"), look(".paper > .primary-font-color"), bar.content];

  const remove = apply(DARK);
  expect(look(".paper > .primary-font-color")).toEqual(paper);
  expect(look("*")).not.toEqual(plain);
  expect(bar.content).not.toBe(light);

  remove();
  expect(look("*")).toEqual(plain);
  expect(bar.content).toBe(light);
});
