import { observer } from "mobx-react-lite";
import type { ReactNode } from "react";
import type { CardKind, Interaction, InteractionCard } from "./Interaction.ts";

/** Draws a card, if it is of the kind that this view is for. */
type CardView = (card: InteractionCard) => ReactNode;

export type CardViews = readonly CardView[];

/** One row of the table from the class of a card to its view. */
export function cardView<Card extends InteractionCard>(
  Kind: CardKind<Card>,
  draw: (card: Card) => ReactNode,
): CardView {
  return (card) => card instanceof Kind && draw(card);
}

type Props = { interaction: Interaction; views: CardViews };

/** Whatever is open over the widgets of a dashboard. */
export const InteractionView = observer(function InteractionView({ interaction, views }: Props) {
  const { openCard: card } = interaction;
  return card && views.map((draw) => draw(card)).find(Boolean);
});
