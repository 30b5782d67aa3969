import { observer } from "mobx-react-lite";
import type { ReactNode } from "react";
import type { CardKind, Interaction, InteractionCard } from "./Interaction.ts";

/** Draws a card if it has the class for which the view was made. Otherwise, returns false. */
type CardView = (card: InteractionCard) => ReactNode;

export type CardViews = readonly CardView[];

/** Creates a view for the cards of one class. */
export function cardView<Card extends InteractionCard>(
  Kind: CardKind<Card>,
  draw: (card: Card) => ReactNode,
): CardView {
  return (card) => card instanceof Kind && draw(card);
}

type Props = { interaction: Interaction; views: CardViews };

/** Draws the card that is open over the dashboard. */
export const InteractionView = observer(function InteractionView({ interaction, views }: Props) {
  const { openCard: card } = interaction;
  return card && views.map((draw) => draw(card)).find(Boolean);
});
