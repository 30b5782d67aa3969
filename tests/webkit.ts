import { execFileSync, spawn } from "node:child_process";
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { type AddressInfo, createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";

const PACKAGES = ["webkit2gtk-driver", "xvfb"];
const TIMEOUT_MS = 30_000;
const CHECK_MS = 40;

/** Makes the browser's toolbar smaller. Otherwise, the window would be wider than a phone. */
const NARROW_BAR = `
  headerbar *, toolbar *, .titlebar *, window.background > box > box *, entry, button {
    min-width: 0; min-height: 0; margin: 0; padding: 0; font-size: 3px; -gtk-icon-size: 4px;
  }
  image { -gtk-icon-transform: scale(0.2); }
`;

export interface Size {
  readonly width: number;
  readonly height: number;
}

/** A page in Safari's engine. If a selector matches several elements, `name` decides which one is meant. */
export interface WebKitPage {
  goto(address: string): Promise<void>;
  /** Runs a function in the page. The function can only use its arguments. */
  evaluate<Args extends readonly unknown[], Result>(
    run: (...args: Args) => Result,
    ...args: Args
  ): Promise<Awaited<Result>>;
  /** Waits until the element is visible and nothing covers it. */
  waitUntilVisible(selector: string, name?: string): Promise<void>;
  click(selector: string, name?: string): Promise<void>;
  type(text: string): Promise<void>;
  close(): Promise<void>;
}

function isInstalled(): boolean {
  try {
    execFileSync("which", ["WebKitWebDriver", "Xvfb"], { stdio: "ignore" });
    return true;
  } catch {
    return false;
  }
}

/**
 * Whether Safari's engine is installed. If not, its tests are skipped, because only changes of the look need
 * them. With `BROWSERS=needed`, the engine is installed first.
 */
export function ensureWebKit(): boolean {
  if (isInstalled()) return true;
  const install = `apt-get install ${PACKAGES.join(" ")}`;
  if (process.env.BROWSERS !== "needed") {
    process.stdout.write(`Skipping the tests in Safari's engine. To run them: ${install}\n`);
    return false;
  }
  execFileSync("apt-get", ["update"], { stdio: "ignore" });
  execFileSync("apt-get", ["install", "-y", ...PACKAGES], { stdio: "ignore" });
  return true;
}

/**
 * Opens a browser whose screen is only as large as the page, because the client recognises phones by the size
 * of the screen.
 */
export async function startWebKit({ width, height }: Size): Promise<WebKitPage> {
  const channels = ["ignore", "ignore", "ignore", "pipe"] as const;
  const screenOptions = ["-screen", "0", `${width}x${height}x24`];
  // Xvfb chooses a free display, and writes its number to channel 3.
  const screen = spawn("Xvfb", ["-displayfd", "3", ...screenOptions], { stdio: [...channels] });
  const display = await new Promise((resolve) => screen.stdio[3]?.once("data", resolve));
  const settings = mkdtempSync(join(tmpdir(), "orvane-webkit-"));
  mkdirSync(join(settings, "gtk-3.0"));
  writeFileSync(join(settings, "gtk-3.0", "gtk.css"), NARROW_BAR);
  const env = { ...process.env, DISPLAY: `:${String(display).trim()}`, XDG_CONFIG_HOME: settings };
  const port = await findPort();
  const driver = spawn("WebKitWebDriver", [`--port=${port}`], { env, stdio: "ignore" });
  const root = `http://127.0.0.1:${port}`;
  await waitFor(() =>
    fetch(`${root}/status`).then(
      () => true,
      () => undefined,
    ),
  );
  const { sessionId } = await sendCommand<{ sessionId: string }>("POST", `${root}/session`, {
    capabilities: {},
  });
  const session = `${root}/session/${sessionId}`;

  const evaluate: WebKitPage["evaluate"] = (run, ...args) =>
    sendCommand("POST", `${session}/execute/sync`, {
      script: `return (${run}).apply(null, arguments)`,
      args,
    });
  const act = async (input: object) => {
    await sendCommand("POST", `${session}/actions`, { actions: [input] });
    await sendCommand("DELETE", `${session}/actions`);
  };
  const find = (selector: string, name = "") => {
    let previous: ElementPosition | null = null;
    return waitFor(async () => {
      const before = previous;
      const position = await evaluate(findPosition, selector, name);
      previous = position;
      // The element must have the same position in two frames. Otherwise, it may be about to slide in.
      const isDrawn = position && before && position.frame > before.frame;
      return isDrawn && position.x === before.x && position.y === before.y ? position : undefined;
    }, `${selector} ${name}`);
  };

  // The window must be larger than its page, because it also contains the browser's toolbar.
  await sendCommand("POST", `${session}/window/rect`, { width, height });
  const [innerWidth, innerHeight] = await evaluate(() => [window.innerWidth, window.innerHeight]);
  const rect = { width: 2 * width - innerWidth, height: 2 * height - innerHeight };
  await sendCommand("POST", `${session}/window/rect`, rect);
  return {
    evaluate,
    goto: (url) => sendCommand("POST", `${session}/url`, { url }),
    waitUntilVisible: async (selector, name) => void (await find(selector, name)),
    async click(selector, name) {
      const { x, y } = await find(selector, name);
      const actions = [
        { type: "pointerMove", x, y, duration: 0 },
        { type: "pointerDown", button: 0 },
        { type: "pointerUp", button: 0 },
      ];
      await act({ type: "pointer", id: "mouse", parameters: { pointerType: "mouse" }, actions });
    },
    type: (text) => {
      const press = (value: string) => [
        { type: "keyDown", value },
        { type: "keyUp", value },
      ];
      return act({ type: "key", id: "keys", actions: [...text].flatMap(press) });
    },
    async close() {
      await sendCommand("DELETE", session);
      driver.kill();
      screen.kill();
      rmSync(settings, { recursive: true, force: true });
    },
  };
}

interface ElementPosition {
  readonly x: number;
  readonly y: number;
  /** Increases when the browser has drawn a frame since the last check. */
  readonly frame: number;
}

/**
 * Runs in the page. Returns the middle of the element, or null while it is hidden or anything is still
 * sliding in or out.
 */
function findPosition(selector: string, name: string): ElementPosition | null {
  const frame = Number(Reflect.get(window, "drawnFrames") ?? 0);
  requestAnimationFrame(() => Reflect.set(window, "drawnFrames", frame + 1));
  const isMoving = document.getAnimations().some(({ effect, playState, timeline }) => {
    const isEndless = effect?.getComputedTiming().endTime === Infinity;
    return playState === "running" && timeline === document.timeline && !isEndless;
  });
  if (isMoving) return null;
  for (const element of document.querySelectorAll(selector)) {
    if (name && name !== (element.ariaLabel ?? element.textContent).trim()) continue;
    element.scrollIntoView({ block: "nearest", inline: "nearest" });
    const { left, top, width, height } = element.getBoundingClientRect();
    const [x, y] = [Math.round(left + width / 2), Math.round(top + height / 2)];
    // Clicks go through a toast, so it can't be found by its position. Check instead whether all of its text
    // fits.
    const isSeen = element.matches("[popover]")
      ? element.clientHeight >= element.scrollHeight
      : element.contains(document.elementFromPoint(x, y));
    if (isSeen) return { x, y, frame };
  }
  return null;
}

async function waitFor<Found>(find: () => Promise<Found | undefined>, what = ""): Promise<Found> {
  for (const end = Date.now() + TIMEOUT_MS; Date.now() < end; await wait(CHECK_MS)) {
    const found = await find();
    if (found !== undefined) return found;
  }
  throw new Error(`Not visible in Safari's engine: ${what}`);
}

async function sendCommand<Value>(
  method: string,
  address: string,
  fields?: object,
): Promise<Value> {
  const response = await fetch(address, {
    method,
    ...(fields && { body: JSON.stringify(fields) }),
  });
  const { value } = await response.json();
  if (value?.error) throw new Error(`${value.error}: ${value.message}`);
  return value;
}

function findPort(): Promise<number> {
  return new Promise((resolve) => {
    const server = createServer().listen(0, () => {
      const { port } = server.address() as AddressInfo;
      server.close(() => resolve(port));
    });
  });
}
