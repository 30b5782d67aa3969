import { observer } from "mobx-react-lite";
import { type ReactNode, useEffect, useRef } from "react";
import { dateFormatsOf } from "../../../shared/text/dateFormats.ts";
import { format } from "../../../shared/text/texts.ts";
import { Button } from "../../../shared/ui/Button.tsx";
import { classNames } from "../../../shared/ui/classNames.ts";
import { escapeNonTagBrackets } from "../../../shared/ui/escapeNonTagBrackets.ts";
import { LazyRows } from "../../../shared/ui/lists/LazyRows.tsx";
import { Markup } from "../../../shared/ui/Markup.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import { ItemRow } from "../ItemRow.tsx";
import type { Item } from "../items.ts";
import type { KnowledgePanel } from "../KnowledgePanel.ts";
import "./dashboard-tab.css";

/** This tab shows dates in the English format in all languages, unlike the tab about a member. */
const { commentFormat } = dateFormatsOf("english");

/** Shows what users have written about the dashboard. */
export const DashboardTab = observer(function DashboardTab(props: {
  knowledgePanel: KnowledgePanel;
}) {
  const { openResourceChoice, openEditPopup, editDescription, knowledge, openLink } =
    props.knowledgePanel;
  const { baseUrl, canAddComments, canAddResources, canEdit, description, items } =
    knowledge.dashboardInformation;
  const { resources, comments } = items;
  const texts = useTexts();
  const isPlain = !/<[a-z]/i.test(escapeNonTagBrackets(description));
  return (
    <div data-item-id="dashboardInfoPanel">
      <Section
        title={texts.IDS_DESCRIPTION}
        action={canEdit && texts.EDIT}
        actionId="descriptionEditBtn"
        onPress={editDescription}
      >
        <div
          className={classNames("knowledge-description", isPlain && "knowledge-plain")}
          data-item-id="knowledgeManagerDesc"
        >
          <Markup text={description} richTextBaseUrl={baseUrl} />
        </div>
      </Section>
      <Section
        title={texts.RESOURCES}
        count={resources.length}
        titleId="knowledgeManagerResCount"
        action={canAddResources && texts.IDS_BTN_ADD_A}
        actionId="addResourcesBtn"
        onPress={openResourceChoice}
      >
        <List
          items={resources}
          empty={texts.NO_RESOURCES_AVAILABLE}
          itemId="resListId"
          onOpen={openLink}
        />
      </Section>
      <Section
        title={format(texts.COMMENTS_COUNT, comments.length)}
        titleId="knowledgeManagerCommentsCount"
        action={canAddComments && texts.IDS_BTN_ADD_A}
        actionId="addCommentsBtn"
        onPress={() => openEditPopup("comment")}
      >
        <List
          items={comments}
          empty={texts.NO_COMMENTS_AVAILABLE}
          itemId="commentsListId"
          onOpen={openLink}
        />
      </Section>
    </div>
  );
});

type SectionProps = {
  title: string;
  titleId?: string;
  /** The number of items, if the title doesn't contain it. */
  count?: number;
  /** The text of the button beside the title, such as "Edit". False if there is no button. */
  action: string | false;
  actionId: string;
  onPress: () => void;
  children: ReactNode;
};

function Section(props: SectionProps) {
  const { title, titleId, count, action, actionId, onPress, children } = props;
  return (
    <section className="knowledge-section">
      <div className="knowledge-heading">
        <h3 data-item-id={titleId}>
          {title}
          {count !== undefined && <span className="knowledge-count">({count})</span>}
        </h3>
        {action && (
          <Button
            kind="text"
            data-item-id={actionId}
            aria-label={`${action}: ${title}`}
            onPress={onPress}
          >
            {action}
          </Button>
        )}
      </div>
      {children}
    </section>
  );
}

type ListProps = {
  items: readonly Item[];
  empty: string;
  itemId: string;
  onOpen: (address: string) => void;
};

function List({ items, empty, itemId, onOpen }: ListProps) {
  const list = useRef<HTMLUListElement>(null);
  const { length } = items;
  const previousLength = useRef(length);
  // Scroll to a new item. It is at the end of the list, which may be out of view.
  useEffect(() => {
    if (length > previousLength.current)
      list.current?.lastElementChild?.scrollIntoView({ block: "nearest" });
    previousLength.current = length;
  }, [length]);
  if (items.length === 0) return <p className="knowledge-empty">{empty}</p>;
  return (
    <ul ref={list} className="knowledge-list" data-item-id={itemId}>
      <LazyRows rows={items} growsAtEnd>
        {(item) => (
          <li>
            <ItemRow item={item} dateFormat={commentFormat} onOpen={onOpen} />
          </li>
        )}
      </LazyRows>
    </ul>
  );
}
