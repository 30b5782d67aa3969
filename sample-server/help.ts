import { escapeHtml, makePageResponse } from "./pages.ts";
import type { Call, PublicRoutes } from "./routing.ts";

/** The help pages. The client opens a single topic by its number, which starts at 1. */
export const helpRoutes: PublicRoutes = {
  "help/": showHelp,
  "help/index.html": showHelp,
};

interface Topic {
  readonly title: string;
  readonly summary: string;
  readonly body: string;
}

const TOPICS: readonly Topic[] = [
  {
    title: "Getting started",
    summary: "Find your dashboards, and come back to them quickly.",
    body: `<h2>Find a dashboard</h2>
<ul>
<li><b>Home</b> shows your <b>Favorites</b> and, under <b>Recent</b>, what you opened last.</li>
<li><b>Dashboards</b> in the menu shows all folders. Tap a folder to open it, and tap the title
to go back up to any folder above.</li>
<li>Tap the magnifying glass to search all folders by name.</li>
</ul>
<h2>Keep it at hand</h2>
<p><b>Favorite</b> adds an open dashboard to your favorites.</p>
<h2>Keep it in order</h2>
<p>Hold a folder or dashboard to rename or delete it, or to have it open right after you sign in.
<b>Save As</b> keeps a copy of an open dashboard as you see it.</p>
<h2>Arrange your own</h2>
<p>Save a copy in <b>Private</b>, and tap <b>Edit</b>. The bin takes a widget out of its place, and the
plus puts it into another. Dashboards without <b>Edit</b> stay as they are arranged.</p>
<h2>Show it to others</h2>
<p><b>Share</b> gives a link to an open dashboard. It opens it with everything that you did to it.</p>
<p>These commands stand beside the title of a dashboard. On a phone, its <b>Menu</b> holds them.</p>`,
  },
  {
    title: "Reading a dashboard",
    summary: "Look closer at a figure, and find your way back.",
    body: `<h2>Ask a chart</h2>
<ul>
<li>Tap a figure, then <b>Downlevel</b>, to see what it is made of.</li>
<li>Tap the title of a widget, then <b>Grid View</b>, to read its figures as a table.</li>
<li>Tap an entry of the legend to hide its figures, and tap again to have them back.</li>
<li>Where there are more members than fit, drag the bar beside them. A chart ends after 50:
<b>Grid View</b> has all, and a tap on the head of a column puts the last ones first.</li>
<li>Tap the underlined name above a chart or table to see it by something else: by store in place of
region, say. Drag the rows there to choose where a tap on a figure leads next.</li>
<li>Draw a box around points to see a list of them.</li>
<li>Where a chart counts who reaches a target, tap a bar, then a number, to see who that is.</li>
</ul>
<h2>Compare dates</h2>
<p>Draw a finger across the dates of a chart to mark them, on one chart or on several. <b>Compare</b>
shows the figures of all marked dates side by side. Tap a mark to remove it.</p>
<h2>Read a table</h2>
<ul>
<li>Tap the head of a column to sort by it.</li>
<li>Where a table compares two periods, that opens a menu: sort, or choose what to compare. Tap the
first dates above the columns to choose the measures.</li>
<li>Tap the arrow before a name to see what the row is made of.</li>
<li>Hold a row to choose it, and tap others to add them. The buttons at the top then go into all of
them, open them or close them.</li>
</ul>
<h2>More than one widget in a place</h2>
<p>Dots below a widget mean that there are others behind it. Swipe along the dots to see them.</p>
<h2>More room</h2>
<p>Tap the title of a widget, then Maximize, to fill the screen with it. The two arrows beside its title lead back.</p>
<h2>Questions of your own</h2>
<p>Tap the title of a widget, then <b>Explore</b>, to get a copy that you can change. The buttons at the
foot of the page turn it into another kind of chart, and choose what it is about.</p>`,
  },
  {
    title: "Filters",
    summary: "See only the figures that you need.",
    body: `<h2>Set a filter</h2>
<ol>
<li>Tap <b>Filters</b>, the funnel beside the title of the dashboard. On a phone, it is in <b>Menu</b>.</li>
<li>Choose what to filter by, such as regions or products, and tick what you want to see.</li>
<li>Tap <b>Apply</b>. The line below the title tells which filters are in force.</li>
</ol>
<p>Some dashboards have buttons that set a filter or the dates. One that is in force looks pressed: tap
it again to end that.</p>
<h2>Leave something out</h2>
<p>Choose <b>Exclude</b> to see everything but the ticked entries.</p>
<h2>Keep your filters</h2>
<p><b>Save Filters</b> keeps what you have chosen under a name. Below <b>Saved</b> you find it again,
on every dashboard: tick it and tap <b>Apply</b>.</p>
<h2>Filter all dashboards</h2>
<p>Close the padlock of a filter, and every dashboard opens with it. <b>Home</b> lists these filters
and clears them.</p>
<h2>Keep what belongs together</h2>
<p>On some dashboards you can save members as a <b>collection</b> and filter by its name. Touch a
collection or a folder for a moment to rename or delete it.</p>
<h2>Change your mind</h2>
<p>The cross beside a filter clears it. <b>Cancel</b> leaves all filters as they
were. Only padlocks count as soon as you touch them.</p>`,
  },
  {
    title: "Knowledge",
    summary: "Read what your colleagues know about the figures, and add to it.",
    body: `<h2>About the dashboard</h2>
<p>Tap <b>Knowledge Manager</b>, the book beside the title of a dashboard. On a phone, it is in <b>Menu</b>.
It holds the dashboard's description, links, photos and comments.</p>
<h2>About a store, a product or a customer</h2>
<p>Tap it in a chart or in a table, then open the <b>Knowledge Manager</b>. What you
find there belongs to that entry, on whatever dashboard you meet it.</p>
<h2>Add something</h2>
<p>Write a comment, add a link, or a photo of what you saw in the store. Everybody who may open the
dashboard can read it.</p>`,
  },
  {
    title: "Locations",
    summary: "See the figures of the places around you.",
    body: `<h2>Find places</h2>
<ul>
<li>The list shows the places near you. Choose how far to look.</li>
<li>On the map, move to the area that interests you and search there.</li>
<li>Type a name to make the list shorter.</li>
</ul>
<h2>Use them</h2>
<p>Tick one or more places and apply them. All dashboards then show the figures of these places only,
until you clear them on <b>Home</b> or in the filters.</p>
<h2>Your position</h2>
<p>The app asks before it uses your position. You can switch this off in the settings.</p>`,
  },
  {
    title: "Moving around a large dashboard",
    summary: "Scroll with one finger without touching the charts.",
    body: `<h2>Scroll mode</h2>
<p>Some dashboards are larger than your screen. Scroll mode is then on: slide a finger anywhere,
also across a chart, to see the rest.</p>
<h2>Back to the charts</h2>
<p>Tap the scroll button at the top to switch scroll mode off. Charts then answer your taps again.
Tap it once more to go on scrolling.</p>`,
  },
  {
    title: "Without a connection",
    summary: "Take dashboards along to where there is no line.",
    body: `<h2>Take one along</h2>
<ol>
<li>Open the dashboard and tap <b>Save As</b>, then <b>Offline</b>.</li>
<li>Choose a folder or make a new one, and tap <b>Save</b>.</li>
</ol>
<h2>Open it</h2>
<p>Tap <b>Offline</b> on the sign-in page or in the menu. Every widget is there as a chart and as a
table, with the figures of the day when you saved it.</p>
<h2>Keep it fresh</h2>
<p>While you are signed in, <b>Sync</b>, on the page of your offline dashboards, fetches new figures
for those that you choose.</p>
<h2>Who can see it</h2>
<p><b>Everybody who holds this device.</b> Offline dashboards open without a password and stay after
you log out. Delete them before you hand the device on.</p>`,
  },
];

function showHelp({ fields }: Call): Response {
  const topic = TOPICS[Number(fields.topic) - 1];
  return topic ? showTopic(topic) : showContents();
}

function showTopic({ title, summary, body }: Topic): Response {
  return makePageResponse(
    title,
    `<h1>${escapeHtml(title)}</h1><p class="lead">${escapeHtml(summary)}</p>${body}
<nav><a href="index.html">All topics</a></nav>`,
  );
}

function showContents(): Response {
  const entries = TOPICS.map(
    ({ title, summary }, index) =>
      `<li><a href="index.html?topic=${index + 1}"><strong>${escapeHtml(title)}</strong>
<span>${escapeHtml(summary)}</span></a></li>`,
  );
  return makePageResponse("Help", `<h1>Help</h1><ul class="topics">${entries.join("")}</ul>`);
}
