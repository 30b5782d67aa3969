import { observer } from "mobx-react-lite";
import { Button } from "../../../shared/ui/Button.tsx";
import { EmptyState } from "../../../shared/ui/lists/EmptyState.tsx";
import { LazyRows } from "../../../shared/ui/lists/LazyRows.tsx";
import { ListRow } from "../../../shared/ui/lists/ListRow.tsx";
import { DisclosureArrow } from "../../../shared/ui/panel/DisclosureArrow.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import { ItemRow } from "../ItemRow.tsx";
import { MemberHeader } from "./MemberHeader.tsx";
import type { MemberTab } from "./MemberTab.ts";

type Props = { tab: MemberTab; onOpen: (address: string) => void };

/** Shows what users have written about the member that was tapped last. */
export const MemberTabView = observer(function MemberTabView({ tab, onOpen }: Props) {
  const { selectTopic, dateFormat, items, subtitle, member, currentTopic, topics } = tab;
  const texts = useTexts();
  if (member?.state === "failed") {
    return (
      <EmptyState icon="info.svg" text={texts.UNEXPECTED_UNKNOWN_ERROR}>
        <Button onPress={() => void member.load()}>{texts.IDS_BTN_REFRESH_R}</Button>
      </EmptyState>
    );
  }
  if (!member || topics.length === 0) {
    return (
      <>
        {member && <MemberHeader tab={tab} />}
        <EmptyState icon="kmang.svg" text={<span data-item-id="noMemberLabel">{subtitle}</span>} />
      </>
    );
  }
  return (
    <>
      <MemberHeader tab={tab} />
      {currentTopic && items.length === 0 && (
        <EmptyState icon="kmang.svg" text={texts.NO_RESOURCES_AVAILABLE} />
      )}
      {currentTopic ? (
        <ul className="knowledge-list" data-item-id="topicDetailsListId">
          <LazyRows rows={items}>
            {(item) => (
              <li>
                <ItemRow showsAuthor item={item} dateFormat={dateFormat} onOpen={onOpen} />
              </li>
            )}
          </LazyRows>
        </ul>
      ) : (
        <ul className="knowledge-list" data-item-id="topicsListId">
          {topics.map((each, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: topics are never reordered.
            <li key={index}>
              <ListRow
                text={each.title}
                end={<DisclosureArrow />}
                onPress={() => selectTopic(each)}
              />
            </li>
          ))}
        </ul>
      )}
    </>
  );
});
