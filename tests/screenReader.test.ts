import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { type BuiltClient, serveBuiltClient } from "./builtClient.ts";
import { startScreenReader } from "./startScreenReader.ts";

let built: BuiltClient;

beforeAll(async () => {
  built = await serveBuiltClient();
});
afterAll(() => built?.close());

test("after each key, a screen reader announces the focused element and what has changed, once", async () => {
  const page = await built.newPage();
  await page.addInitScript(() => {
    localStorage.setItem("appLanguage", "german");
    Reflect.set(globalThis, "disableHelpAutoLaunch", true);
  });
  onTestFinished(async () => {
    await page.request.post(`${built.address}server/__test/reset`);
  });
  const { moveTo, hear, press, type } = await startScreenReader(page);

  await hear("Anmelden, heading");
  await moveTo("Benutzername");
  await type("demo");
  await press("Tab", "Passwort, textbox");
  await type("falsch");
  const refusal = "Benutzername oder Passwort ungültig. Bitte versuchen Sie es erneut.";
  await press("Enter", "Passwort, textbox, invalid", refusal);
  await press("Control+A", "Passwort, textbox, invalid");
  await type("demo");
  await press("Enter", "Startseite, heading");

  // Opens a folder, and finds a dashboard with the search.
  await moveTo("Menü", "Shift+Tab");
  await press("Enter", "Startseite, button");
  await press("Tab", "Dashboards, button");
  await press("Enter", "Dashboards, region");
  await press("Tab", "Private Ordner, button");
  await press("Enter", "Private, region");
  await moveTo("Zurück", "Shift+Tab");
  await press("Enter", "Dashboards, heading");
  await moveTo("Suche");
  await press("Enter", "Suche, searchbox");
  await type("gibt es nicht");
  const none = "Keine Ergebnisse für diese Suche gefunden.";
  await press("Enter", `Suchergebnisse für gibt es nicht, ${none}, region`);
  await moveTo("Suche,");
  await press("Enter", "Suche, searchbox");
  await type("overview");
  await press("Enter", "Suchergebnisse für overview, region");
  await press("Tab", "Sales Overview, button");
  await press("Enter", "Sales Overview, heading");

  // Reads the figures of a chart, drills into a member, and goes up again.
  const chart = "Sales and Plan by Region: Daten, button";
  await moveTo(chart);
  await press("Enter", `${chart}, expanded`);
  await press("ArrowDown", "Benelux, Sales: €32.54M, button");
  await press("ArrowRight", "Benelux, Plan: €34.06M, button");
  await press("Enter", "Details, heading");
  await moveTo("Ebene tiefer");
  await press("Enter", "Rotterdam, Plan: €9.30M, button");
  await press("Enter", "Details, heading");
  await moveTo("Ebene höher");
  await press("Enter", "Benelux, Plan: €34.06M, button");
  await press("Home", `${chart}, expanded`);
  await press("Enter", `${chart}, not expanded`);

  // Adds a date range to the chart, and removes it again. The focus moves from the button to the new range,
  // and back.
  await moveTo("Sales and Plan by Region: Details");
  await press("Enter", "Sales and Plan by Region, heading");
  await moveTo("Datumsbereich");
  await press("Enter", expect.stringContaining(", heading"));
  await moveTo("+ Datumsbereich hinzufügen");
  await press("Enter", "Vorperiode Same time last year, button");
  await moveTo("Entfernen");
  await press("Enter", "+ Datumsbereich hinzufügen, button");
  await press("Escape", "Sales and Plan by Region: Details, button, not expanded");

  // Shows the chart as a grid, and drills into a member there.
  await moveTo("Widgets, button");
  await press("Enter", "Sales and Plan by Region, button");
  await moveTo("Margin");
  await press("Enter", "Margin, heading");
  await moveTo("Widgets, button");
  await press("Enter", "Sales and Plan by Region, button");
  await press("Enter", "Sales and Plan by Region, heading");
  await moveTo("Sales and Plan by Region: Details");
  await press("Enter", "Sales and Plan by Region, heading");
  await moveTo("Tabellenansicht");
  await press("Enter", "Sales and Plan by Region: Details, button, not expanded");
  await moveTo("Benelux");
  await press("Space", "Benelux, rowheader, expanded");
  await press("Space", "Benelux, rowheader, not expanded");
  await press("Shift+Space", "Benelux, rowheader, not expanded", "(1)");
  await moveTo("Zurück", "Shift+Tab");
  await press("Enter", "Sales Overview, heading");
  await moveTo("Benelux");
  await press("Enter", "Details, heading");
  await moveTo("Ebene tiefer");
  await press("Enter", expect.stringContaining(", rowheader"));

  // Filters the dashboard, also with a search that finds nothing, and saves the filters.
  await moveTo("Menü: Dashboard", "Shift+Tab");
  await press("Enter", "Filter, button");
  await press("Enter", "Filter, heading");
  await press("Tab", "Verfügbar, radio, checked");
  await press("ArrowLeft", "Gespeichert, radio, checked");
  await press("ArrowLeft", "Collections, radio, checked");
  await press("ArrowRight", "Gespeichert, radio, checked");
  await press("ArrowRight", "Verfügbar, radio, checked");
  await moveTo("Store Alle");
  await press("Enter", "Store, heading");
  await press("Tab", "Store, button");
  await press("Tab", "Suche, button");
  await press("Enter", "Suche Store, textbox");
  await type("xyz");
  await press("Enter", "Suche: xyz, button", none);
  await press("Tab", "Löschen, button");
  await press("Enter", "Store, heading");
  await moveTo("Dublin");
  await press("Space", "Dublin, checkbox, checked", "Ausgewählt (1)");
  await moveTo("Fertig");
  await press("Enter", "Store Dublin, button");
  await press("Tab", "Löschen: Store, button");
  await press("Enter", "Store Alle, button");
  await moveTo("Aus Dashboard entfernen: Segment");
  await press("Enter", "Card Alle, button");
  await moveTo("Filter speichern");
  await press("Enter", "Name des Filtersatzes, textbox");
  await type("Alle Läden");
  await press("Enter", "Filter speichern, button", "Gespeichert als alle läden");
  await moveTo("Anwenden");
  await press("Enter", "Menü: Dashboard, button, not expanded");

  // Adds a comment.
  await press("Enter", "Filter, button");
  await press("Tab", "Wissensmanager, button");
  await press("Enter", "Wissensmanager, heading");
  await moveTo("Hinzufügen: Kommentare (2)");
  await press("Enter", "Kommentar hier eingeben, textbox");
  await type("Gut so!");
  await moveTo("Speichern");
  await press("Enter", "Hinzufügen: Kommentare (3), button");
  await press("Escape", "Menü: Dashboard, button, not expanded");

  // Opens a dashboard from a notification, and goes back.
  await moveTo("Menü, ", "Shift+Tab");
  await press("Enter", "Startseite, button");
  await moveTo("Benachrichtigungen");
  await press("Enter", "Benachrichtigungen, heading");
  await moveTo("Ungelesen ");
  await press("Enter", "Sales Overview, heading");
  await moveTo("Zurück", "Shift+Tab");
  await press("Enter", "Benachrichtigungen, heading");
});
