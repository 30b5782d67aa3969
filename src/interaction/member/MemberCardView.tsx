import { observer } from "mobx-react-lite";
import { SimpleHeader } from "../../ui/headers/SimpleHeader.tsx";
import { Action, Actions } from "../../ui/panel/Actions.tsx";
import { Figure, Figures } from "../../ui/panel/Figures.tsx";
import { PanelContent } from "../../ui/panel/PanelParts.tsx";
import { PanelView } from "../../ui/panel/PanelView.tsx";
import { useTexts } from "../../ui/TextsContext.tsx";
import type { MemberCard } from "./MemberCard.ts";

/** Opens where the member was tapped. */
export const MemberCardView = observer(function MemberCardView({ card }: { card: MemberCard }) {
  const { actions, anchor, panel, perform } = card;
  const title = useTexts().IDS_BTN_SHOW_DETAILS_D;
  return (
    <PanelView panel={panel} label={title} target={anchor} className="widget-overlay">
      {() => (
        <>
          <SimpleHeader title={title} />
          {actions.length > 0 && (
            <Actions>
              {actions.map((action) => (
                <Action
                  key={action.id}
                  itemId={action.id}
                  icon={action.icon}
                  text={action.text}
                  disabled={action.isDisabled ?? false}
                  onPress={() => perform(action)}
                />
              ))}
            </Actions>
          )}
          <PanelContent>
            <MemberFigures card={card} />
          </PanelContent>
        </>
      )}
    </PanelView>
  );
});

const MemberFigures = observer(function MemberFigures({ card }: { card: MemberCard }) {
  const texts = useTexts();
  const { fieldGroups, heading, internalId } = card;
  return (
    <>
      {(heading.name || internalId !== undefined) && (
        <Figures>
          {heading.name && <Figure isMain label={withColon(heading.label)} value={heading.name} />}
          {internalId !== undefined && (
            <Figure label={withColon(texts.INTERNAL_ID)} value={internalId} />
          )}
        </Figures>
      )}
      {fieldGroups.map(({ title, fields }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: groups can share their title, and never move.
        <Figures key={index} title={title}>
          {fields.map(({ columnId, fieldName, fieldValue }, place) => (
            <Figure
              key={columnId ?? `${fieldName} ${place}`}
              label={withColon(fieldName)}
              value={fieldValue}
            />
          ))}
        </Figures>
      ))}
    </>
  );
});

const withColon = (label: string) => (label ? `${label}:` : "");
