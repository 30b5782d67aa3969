import { observer } from "mobx-react-lite";
import { useEffect } from "react";
import { BarcodeImage } from "../../../shared/ui/BarcodeImage.tsx";
import { SimpleHeader } from "../../../shared/ui/headers/SimpleHeader.tsx";
import { IconButton } from "../../../shared/ui/Icon.tsx";
import { Action, Actions } from "../../../shared/ui/panel/Actions.tsx";
import { Figure, Figures } from "../../../shared/ui/panel/Figures.tsx";
import { PanelContent } from "../../../shared/ui/panel/PanelParts.tsx";
import { PanelView } from "../../../shared/ui/panel/PanelView.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import type { MemberCard } from "./MemberCard.ts";

/** The card of a member, which opens where the user has tapped the member. */
export const MemberCardView = observer(function MemberCardView({ card }: { card: MemberCard }) {
  const { actions, anchor, highlightMember, openKnowledgePanel, panel, runAction } = card;
  useEffect(highlightMember, [highlightMember]);
  const texts = useTexts();
  const title = texts.IDS_BTN_SHOW_DETAILS_D;
  return (
    <PanelView panel={panel} label={title} target={anchor} className="widget-overlay">
      {() => (
        <>
          <SimpleHeader title={title}>
            {openKnowledgePanel && (
              <IconButton
                data-item-id="kmanIcon"
                src="kmang.svg"
                label={texts.IDS_ADM_FEATURE_KNOWLEDGE_MANAGER}
                onPress={openKnowledgePanel}
              />
            )}
          </SimpleHeader>
          {actions.length > 0 && (
            <Actions>
              {actions.map((action) => (
                <Action
                  key={action.id}
                  itemId={action.id}
                  icon={action.icon}
                  text={action.text}
                  disabled={action.isDisabled ?? false}
                  onPress={() => runAction(action)}
                />
              ))}
            </Actions>
          )}
          <PanelContent isFocusable>
            <MemberFigures card={card} />
          </PanelContent>
        </>
      )}
    </PanelView>
  );
});

const MemberFigures = observer(function MemberFigures({ card }: { card: MemberCard }) {
  return card.figureGroups.map(({ title, figures }, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: groups never move, and titles can repeat.
    <Figures key={index} title={title}>
      {figures.map(({ label, value, isMain = false, barcodeId, openCountedMembers }, place) => (
        <Figure
          // biome-ignore lint/suspicious/noArrayIndexKey: figures never move, and labels can repeat.
          key={place}
          label={label && `${label}:`}
          value={value}
          isMain={isMain}
          onPress={openCountedMembers}
          image={barcodeId && <BarcodeImage value={value} itemId={barcodeId} />}
        />
      ))}
    </Figures>
  ));
});
