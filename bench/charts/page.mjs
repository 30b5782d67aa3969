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

function makePage(charts) {
  const page = document.createElement("div");
  const parts = charts.map(({ width, height }) => {
    const container = document.createElement("div");
    container.style.cssText = `float:left;width:${width}px;height:${height}px`;
    page.append(container);
    return { container, size: { width, height } };
  });
  return { page, parts };
}

let prepared;

/**
 * Prepares everything except the drawing, so that only the drawing is measured. Returns `false` if the
 * library can't draw these charts.
 */
window.prepare = (contestant, scenario, round, pageCount) => {
  const charts = scenarios[scenario];
  const { canDraw, draw, convert } = contestants[contestant];
  if (!canDraw(charts)) return false;
  const dataOf = (offset) =>
    Array.from({ length: pageCount }, (_, time) =>
      charts.map(({ data }) => convert(data(round * pageCount + time + offset))),
    );
  const pages = Array.from({ length: pageCount }, () => makePage(charts));
  prepared = { draw, pages, first: dataOf(0), next: dataOf(1000), drawn: [] };
  return true;
};

/** Draws each prepared page of charts for the first time. */
window.drawFirst = async () => {
  for (const [time, { page, parts }] of prepared.pages.entries()) {
    document.body.replaceChildren(page);
    const made = parts.map(({ container, size }, index) =>
      prepared.draw(container, size, prepared.first[time][index]),
    );
    prepared.drawn.push(made);
    await painted();
  }
};

/** Draws other data several times in the charts of the last page. */
window.drawAgain = async () => {
  for (const data of prepared.next) {
    prepared.drawn.at(-1).forEach(({ show }, index) => {
      show(data[index]);
    });
    await painted();
  }
};

window.removeCharts = () => {
  for (const { remove } of prepared.drawn.flat()) remove();
  document.body.replaceChildren();
};

window.comparison = { scenarios: Object.keys(scenarios), contestants: Object.keys(contestants) };
