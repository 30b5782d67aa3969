import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { hand } from "../../../tests/hand.ts";
import { TextsProvider } from "../../shared/ui/TextsContext.tsx";
import { cardViews } from "../app/cardViews.tsx";
import { waitForAnswers } from "../dashboard/dashboardFixture.ts";
import { InteractionView } from "../interaction/InteractionView.tsx";
import { WidgetCard } from "../interaction/widget/WidgetCard.ts";
import { DateDialog } from "./dates/DateDialog.ts";
import { openWidget } from "./dialogFixture.ts";
import { GroupByDialog } from "./groups/GroupByDialog.ts";
import { MeasuresDialog } from "./measures/MeasuresDialog.ts";
import "../../shared/ui/design.css";

const DATES = "/Published/Samples/Several+Dates";

function openDates(card: WidgetCard): void {
  const [first] = card.dateSetups;
  if (first) card.createDateEditorOpener(first)?.();
}

/** Changes something in the dialog that the card is showing. */
async function change({ panel: { currentPage: dialog } }: WidgetCard): Promise<void> {
  if (dialog instanceof GroupByDialog) await dialog.moveRow(0, 1);
  const row = dialog instanceof MeasuresDialog && dialog.groups[0]?.rows[0];
  if (row) await dialog.toggleMeasureHidden(row);
  if (dialog instanceof DateDialog) dialog.currentSetup?.editor.rename("Mine");
  await waitForAnswers();
  expect(dialog.isChanged).toBe(true);
}

const back = () => page.getByRole("button", { name: "Back" }).click();
const beside = () => hand.tap([5, 835]);

test.each([
  ["the back icon", "groups", back],
  ["a tap beside the card", "groups", beside],
  ["the back icon", "measures", back],
  ["a tap beside the card", "measures", beside],
  ["the back icon", "dates", back],
  ["a tap beside the card", "dates", beside],
])("in a widget's card, %s applies a change of its %s", async (_, kind, leave) => {
  await page.viewport(390, 844);
  const started = await openWidget(kind === "dates" ? { path: DATES } : {});
  const { app, dashboard, updates, widget } = started;
  const { interaction } = dashboard;
  await render(
    <TextsProvider texts={app.texts}>
      <InteractionView interaction={interaction} views={cardViews} />
    </TextsProvider>,
  );
  interaction.openWidgetCard(widget, { x: 100, y: 20 });
  const card = interaction.findOpenCard(WidgetCard);
  if (!card) throw new Error("The card did not open.");
  const open = {
    groups: card.openGroupByEditor,
    measures: card.openMeasuresEditor,
    dates: () => openDates(card),
  };
  open[kind as keyof typeof open]();
  await waitForAnswers();
  await change(card);

  await leave();
  await expect.poll(() => card.panel.isOpen).toBe(false);
  // All other requests only ask for the result of a change, without applying it.
  const applied = updates().filter(
    ({ dateSetup = "", subAction }) => !subAction && (!dateSetup || dateSetup.includes("isSave")),
  );
  expect(applied).toHaveLength(1);
});
