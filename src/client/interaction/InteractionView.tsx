import { observer } from "mobx-react-lite";
import type { ReactNode } from "react";
import type { CardClass, Interaction, InteractionCard } from "./Interaction.ts";

/** Draws a card if it has the right class. Returns false for all other cards. */
type CardView = (card: InteractionCard) => ReactNode;

export type CardViews = readonly CardView[];

export function createCardView<Card extends InteractionCard>(
  cardClass: CardClass<Card>,
  draw: (card: Card) => ReactNode,
): CardView {
  return (card) => card instanceof cardClass && draw(card);
}

type Props = { interaction: Interaction; views: CardViews };

/** Draws the open card over the dashboard. */
export const InteractionView = observer(function InteractionView({ interaction, views }: Props) {
  const { currentCard: card } = interaction;
  return card && views.map((draw) => draw(card)).find(Boolean);
});
