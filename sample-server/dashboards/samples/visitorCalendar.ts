import { formatPeriod, splitRange, weekdayOf } from "../../company/calendar.ts";
import { calculateMeasure, queryFigures } from "../../company/query.ts";
import type { WidgetView } from "../../widgets/WidgetView.ts";

/** Returns a page that shows the visitors of each day, and above them those of an average week. */
export function makeVisitorCalendarPage({ company, measures, filters, range }: WidgetView): string {
  const periods = splitRange(range, "day");
  const [row = new Float64Array()] = queryFigures(company, { measures, periods, filters });
  const days = periods.map(({ first }, period) => ({
    label: formatPeriod({ first, last: first }, "day").replace(/ \d+$/, ""),
    weekday: weekdayOf(first),
    visitors: Math.round(calculateMeasure(row, measures[0], period)),
  }));
  // Escape "<", so that a name in the data can't end the script.
  return PAGE.replace("DAYS", () => JSON.stringify(days).replaceAll("<", "\\u003c"));
}

const PAGE = `<!doctype html>
<style>
  body { padding: 8px 12px; color: #16232c; font-size: 13px }
  h3 { margin: 8px 0 4px; font-size: 13px; font-weight: 600 }
  #week { position: relative; height: 150px }
  #days { display: grid; grid-template-columns: 52px repeat(7, minmax(0, 1fr)); gap: 2px }
  #days > * { padding: 5px 0; text-align: center; font-variant-numeric: tabular-nums }
  #days > .name { color: #4c5c67; text-align: left }
  #days > .day { border-radius: 3px }
</style>
<h3>An Ordinary Week</h3>
<div id="week"></div>
<h3>Day by Day</h3>
<div id="days"></div>
<script>
  const days = DAYS;
  const names = ["Mon", "Tue", "Wed", "Thu", "Fri", "Sat", "Sun"];
  const averages = names.map((_, weekday) => {
    const same = days.filter((day) => day.weekday === weekday);
    return Math.round(same.reduce((sum, day) => sum + day.visitors, 0) / (same.length || 1));
  });

  const week = document.getElementById("week");
  const chart = new orvaneCharts.Chart(week);
  const options = {
    colors: ["#2f5e8c"],
    xAxis: [{ categories: names }],
    yAxis: [{ title: { text: "" } }],
    series: [{ type: "column", name: "Visitors", data: averages }],
  };
  new ResizeObserver(() => {
    const { clientWidth: width, clientHeight: height } = week;
    if (width > 0) chart.draw({ options, width, height });
  }).observe(week);

  const calendar = document.getElementById("days");
  const add = (text, className, column) => {
    const cell = document.createElement("div");
    cell.textContent = text;
    cell.className = className;
    if (column) cell.style.gridColumn = column;
    calendar.append(cell);
    return cell;
  };
  const most = Math.max(...days.map((day) => day.visitors));
  const notation = most < 10000 ? "standard" : "compact";
  add("", "name");
  for (const name of names) add(name, "name").style.textAlign = "center";
  // The last week comes first: it is the one that people compare with.
  const weeks = [];
  for (const day of days) {
    if (day.weekday === 0 || weeks.length === 0) weeks.unshift([]);
    weeks[0].push(day);
  }
  for (const week of weeks) {
    add(week[0].label, "name", "1");
    for (const { label, weekday, visitors } of week) {
      const share = visitors / most;
      const cell = add(visitors.toLocaleString("en", { notation }), "day", String(weekday + 2));
      cell.title = label;
      cell.style.background = "rgb(47 94 140 / " + Math.round(share * 100) + "%)";
      if (share > 0.78) cell.style.color = "#fff";
    }
  }
</script>`;
