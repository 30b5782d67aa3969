import { expect, onTestFinished, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { PageStack, StackedPage } from "./PageStack.tsx";
import { RemoteImage } from "./RemoteImage.tsx";
import "./design.css";

const folder = "/server/uploadedimages";

const command = (name: string, params: object) =>
  fetch(`/server/__test/${name}`, {
    method: "POST",
    headers: { "content-type": "application/json" },
    body: JSON.stringify(params),
  });

test("a failed image shows its fallback until the next attempt succeeds", async () => {
  await command("fail", { match: "uploadedimages/returns.svg" });
  // Always a new address, because the browser stores images by their addresses.
  const src = `${folder}/returns.svg?${Date.now()}`;
  const { container, getByText } = await render(
    <RemoteImage src={src} alt="Returns" fallback="Nothing yet" />,
  );
  await expect.element(getByText("Nothing yet")).toBeVisible();
  const image = container.querySelector("img");
  expect(image?.checkVisibility()).toBe(false);
  await expect.poll(() => image?.checkVisibility(), { timeout: 5000 }).toBe(true);
  expect(image?.naturalWidth).toBeGreaterThan(0);
  expect(container.textContent).toBe("");
});

test("an image that has failed three times loads when the device is online again", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  await command("fail", { match: "uploadedimages/paper.svg", times: 3 });
  const { container } = await render(
    <RemoteImage src={`${folder}/paper.svg?${Date.now()}`} alt="" />,
  );
  const image = container.querySelector("img");
  for (const pauseMs of [1000, 10_000, 60_000]) {
    await expect.poll(() => image?.hasAttribute("src")).toBe(false);
    await vi.advanceTimersByTimeAsync(pauseMs);
  }
  dispatchEvent(new Event("online"));
  await expect.poll(() => image?.naturalWidth).toBeGreaterThan(0);
});

test("an image that the browser stopped loading without an event loads when the user returns", async () => {
  const hush = (event: Event) => event.stopImmediatePropagation();
  addEventListener("error", hush, true);
  onTestFinished(() => removeEventListener("error", hush, true));
  await command("fail", { match: "uploadedimages/snow.svg" });
  const { container } = await render(
    <RemoteImage src={`${folder}/snow.svg?${Date.now()}`} alt="" />,
  );
  const image = container.querySelector("img");
  await expect.poll(() => image?.complete).toBe(true);
  expect(image?.naturalWidth).toBe(0);
  dispatchEvent(new Event("pageshow"));
  await expect.poll(() => image?.naturalWidth).toBeGreaterThan(0);
});

test("slow images don't delay data, images from other hosts, or images that appear later", async () => {
  await command("delay", { match: "uploadedimages/slow.svg", ms: 5000 });
  const slow = Array.from({ length: 8 }, (_, index) => `${folder}/slow.svg?${index}`);
  const other = "data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg' width='9' height='9'/>";
  const { container, rerender } = await render(
    [...slow, other].map((src) => <RemoteImage key={src} src={src} alt="" />),
  );
  const last = () => [...container.querySelectorAll("img")].at(-1);
  await expect.poll(() => last()?.naturalWidth).toBe(9);
  const timeout = AbortSignal.timeout(3000);
  expect((await fetch("/server/mobileconfig.json", { signal: timeout })).ok).toBe(true);
  await rerender(<RemoteImage src={`${folder}/window.svg`} alt="" />);
  await expect.poll(() => container.querySelector("img")?.naturalWidth).toBeGreaterThan(0);
});

test("images on a hidden page load when the page becomes visible", async () => {
  const cards = (shown: string) => (
    <PageStack shownPage={shown}>
      <StackedPage name="figures" />
      <StackedPage name="list">
        <RemoteImage src={`${folder}/window.svg?card`} alt="" />
      </StackedPage>
    </PageStack>
  );
  const { container, rerender } = await render(cards("figures"));
  const image = container.querySelector("img");
  expect(image?.hasAttribute("src")).toBe(false);
  await rerender(cards("list"));
  await expect.poll(() => image?.naturalWidth).toBeGreaterThan(0);
});

test("visible images don't wait for slow images in an inactive part of the page", async () => {
  await command("delay", { match: "uploadedimages/slow.svg", ms: 5000 });
  const slow = Array.from({ length: 8 }, (_, index) => `${folder}/slow.svg?aside${index}`);
  const aside = (
    <div inert>
      {slow.map((src) => (
        <RemoteImage key={src} src={src} alt="" />
      ))}
    </div>
  );
  const { container, rerender } = await render(<main>{aside}</main>);
  const shown = <RemoteImage src={`${folder}/window.svg?${Date.now()}`} alt="" />;
  await rerender(
    <main>
      {aside}
      {shown}
    </main>,
  );
  const findImage = () => container.querySelector<HTMLImageElement>("main > img");
  await expect.poll(() => findImage()?.naturalWidth).toBeGreaterThan(0);
});
