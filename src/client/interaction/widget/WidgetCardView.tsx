import { observer } from "mobx-react-lite";
import { useLayoutEffect, useRef } from "react";
import { ListPickerField } from "../../../shared/ui/choices/ListPickerView.tsx";
import { SimpleHeader } from "../../../shared/ui/headers/SimpleHeader.tsx";
import { IconButton } from "../../../shared/ui/Icon.tsx";
import { Markup } from "../../../shared/ui/Markup.tsx";
import { Action, Actions } from "../../../shared/ui/panel/Actions.tsx";
import type { PanelPage } from "../../../shared/ui/panel/Panel.ts";
import { ApplyCancelBar, PanelContent } from "../../../shared/ui/panel/PanelParts.tsx";
import { PanelView } from "../../../shared/ui/panel/PanelView.tsx";
import { SettingRow, SettingRows } from "../../../shared/ui/panel/SettingRow.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import { drawDialogPage } from "../../widget-dialogs/dialogPages.tsx";
import { MemberSearch } from "../search/MemberSearch.ts";
import { MemberSearchPage } from "../search/MemberSearchPage.tsx";
import { AlertNote } from "./AlertNote.tsx";
import { DateForm } from "./DateForm.ts";
import { DateFormPage } from "./DateFormPage.tsx";
import type { WidgetCard } from "./WidgetCard.ts";

export const WidgetCardView = observer(function WidgetCardView({ card }: { card: WidgetCard }) {
  const { anchor, panel, title } = card;
  return (
    <PanelView panel={panel} label={title} target={anchor} className="widget-overlay">
      {(page) => <Page page={page} card={card} />}
    </PanelView>
  );
});

function Page({ page, card }: { page: PanelPage; card: WidgetCard }) {
  if (page instanceof DateForm) return <DateFormPage form={page} />;
  if (page instanceof MemberSearch) return <MemberSearchPage search={page} />;
  return drawDialogPage(page) ?? <WidgetInfo card={card} />;
}

/** The first page of the card, with the widget's menu and settings. */
const WidgetInfo = observer(function WidgetInfo({ card }: { card: WidgetCard }) {
  const {
    alert,
    chartTypePicker,
    isChanged,
    settings,
    menu,
    title,
    createEditorOpener,
    runMenuItem,
  } = card;
  const texts = useTexts();
  const chartType = useRef<HTMLDivElement>(null);
  // When the user has changed the chart type, a bar with buttons appears at the bottom. Scroll down, so that
  // it doesn't cover the field.
  useLayoutEffect(() => {
    const list = chartType.current?.closest(".panel-content");
    if (isChanged && list) list.scrollTop = list.scrollHeight;
  }, [isChanged]);
  return (
    <>
      <SimpleHeader title={title}>
        {card.canSearchMembers && (
          <IconButton
            src="searchg.svg"
            data-item-id="searchBtn"
            label={texts.SEARCH}
            onPress={card.openMemberSearch}
          />
        )}
      </SimpleHeader>
      {menu.items.length > 0 && (
        <Actions className="widget-menu-list">
          {menu.items.map(({ id, icon, text, isDisabled }) => (
            <Action
              key={id}
              itemId={id}
              icon={icon}
              text={texts[text]}
              disabled={isDisabled}
              onPress={() => void runMenuItem(id)}
            />
          ))}
        </Actions>
      )}
      <PanelContent>
        {alert && <AlertNote alert={alert} />}
        <SettingRows>
          {settings.map((setting) =>
            setting.name === "dateSetups" ? (
              <DateSetups key={setting.name} label={setting.label} card={card} />
            ) : (
              <SettingRow
                key={setting.name}
                itemId={setting.name}
                label={setting.label}
                value={setting.containsMarkup ? <Markup text={setting.value} /> : setting.value}
                onPress={createEditorOpener(setting)}
              />
            ),
          )}
          {chartTypePicker && (
            <div ref={chartType}>
              <ListPickerField picker={chartTypePicker} />
            </div>
          )}
        </SettingRows>
      </PanelContent>
      <ApplyCancelBar cancelId="overlayCancelBtn" />
    </>
  );
});

const DateSetups = observer(function DateSetups(props: { label: string; card: WidgetCard }) {
  const { card, label } = props;
  return (
    <div data-item-id="dateSetups">
      {card.dateSetups.map((setup) => (
        <SettingRow
          key={setup.index}
          label={label}
          value={setup.label}
          onPress={card.createDateEditorOpener(setup)}
        />
      ))}
    </div>
  );
});
