import { contestants } from "./contestants.mjs";
import { scenarios } from "./scenarios.mjs";

/** Resolves when the browser has painted the current frame. */
function painted() {
  return new Promise((resolve) => {
    requestAnimationFrame(() => {
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = resolve;
      port2.postMessage(null);
    });
  });
}

function makeScreen(charts) {
  const page = document.createElement("div");
  const parts = charts.map(({ width, height }) => {
    const container = document.createElement("div");
    container.style.cssText = `float:left;width:${width}px;height:${height}px`;
    page.append(container);
    return { container, size: { width, height } };
  });
  return { page, parts };
}

let turn;

/**
 * Prepares everything except the drawing, so that only the drawing is measured. Returns `false` if the
 * library can't draw these charts.
 */
window.prepare = (who, scenario, round, times) => {
  const charts = scenarios[scenario];
  const { draws, make, read } = contestants[who];
  if (!draws(charts)) return false;
  const dataOf = (offset) =>
    Array.from({ length: times }, (_, time) =>
      charts.map(({ data }) => read(data(round * times + time + offset))),
    );
  const screens = Array.from({ length: times }, () => makeScreen(charts));
  turn = { make, screens, first: dataOf(0), next: dataOf(1000), drawn: [] };
  return true;
};

/** Draws each prepared page of charts for the first time. */
window.drawFirst = async () => {
  for (const [time, { page, parts }] of turn.screens.entries()) {
    document.body.replaceChildren(page);
    const made = parts.map(({ container, size }, index) =>
      turn.make(container, size, turn.first[time][index]),
    );
    turn.drawn.push(made);
    await painted();
  }
};

/** Draws other data several times in the charts of the last page. */
window.drawAgain = async () => {
  for (const data of turn.next) {
    turn.drawn.at(-1).forEach(({ show }, index) => {
      show(data[index]);
    });
    await painted();
  }
};

window.leave = () => {
  for (const { leave } of turn.drawn.flat()) leave();
  document.body.replaceChildren();
};

window.lineUp = { scenarios: Object.keys(scenarios), contestants: Object.keys(contestants) };
