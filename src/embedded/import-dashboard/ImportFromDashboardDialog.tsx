import { observer } from "mobx-react-lite";
import { type ReactNode, useEffect } from "react";
import { classNames } from "../../shared/ui/classNames.ts";
import { ignoreSecondClick } from "../../shared/ui/input/taps.ts";
import { Button } from "../controls/Button.tsx";
import { Checkbox } from "../controls/choices/Checkbox.tsx";
import { LoadingMask } from "../controls/LoadingMask.tsx";
import { useEmbeddedTexts } from "../text/EmbeddedTextsContext.tsx";
import { removeEmphasisTags } from "../text/removeEmphasisTags.ts";
import {
  areAllSelected,
  type ImportSetting,
  type ImportState,
  type ImportWidget,
  readImportFilter,
  type Selectable,
} from "./ImportState.ts";
import { useImportContext } from "./ImportStateProvider.tsx";
import { findWidgetIconAddress } from "./widgetIcons.ts";
import "./import-dialog.css";

type Props = {
  /** The page resolves this promise to start the import. */
  handlerPromise: Promise<unknown>;
};

/** The content of a window of the page. The buttons that start or cancel the import belong to the page. */
export const ImportFromDashboardDialog = observer(function ImportFromDashboardDialog(props: Props) {
  const { handlerPromise } = props;
  const texts = useEmbeddedTexts();
  const { state, height } = useImportContext();
  useEffect(() => state.importWhenResolved(handlerPromise), [state, handlerPromise]);
  const isAll = state.isEverythingSelected;
  return (
    <section className="import-dialog" aria-label={texts.IMPORT_OPTIONS}>
      <h3 className="import-dialog-header">{texts.IMPORT_OPTIONS}</h3>
      {state.errorText ? (
        <div className="error-container" role="alert">
          {state.errorText}
          <Button ui="white" text={texts.TRY_AGAIN} handler={state.reloadDashboardContent} />
        </div>
      ) : (
        <div
          className="scrollable"
          style={{ height: Number.isFinite(height) ? height : undefined }}
        >
          <Checkbox
            className="select-all"
            checked={isAll}
            onChange={() => state.setAllSelected(!isAll)}
            label={texts.IDS_SELECTALL}
          />
          <hr />
          {!state.isLoading && <Sections state={state} />}
        </div>
      )}
      <LoadingMask isShown={state.isLoading || state.isImporting} />
    </section>
  );
});

const Sections = observer(function Sections({ state }: { state: ImportState }) {
  const texts = useEmbeddedTexts();
  const { widgets, filterItems, groupedSettings } = state;
  return (
    <>
      {widgets.length === 0 && <p className="widget-instructions">{texts.COPY_PASTE_WIDGET_TIP}</p>}
      {widgets.length > 0 && (
        <Section
          className="widgets-header"
          title={texts.WIDGETS}
          isChecked={areAllSelected(widgets)}
          onToggle={state.toggleAllWidgets}
        >
          <div className="import-widgets">
            {widgets.map((widget) => (
              <WidgetTile
                key={String(widget.id)}
                widget={widget}
                onToggle={() => state.toggleWidget(widget)}
              />
            ))}
          </div>
        </Section>
      )}
      {filterItems.length > 0 && (
        <Section
          className="collections-header"
          title={texts.IDS_CONTEXT_FILTER}
          isChecked={areAllSelected(filterItems)}
          onToggle={state.toggleAllFilterItems}
        >
          {filterItems.map((item, index) => (
            <FilterRow
              // biome-ignore lint/suspicious/noArrayIndexKey: some filters have no id.
              key={index}
              item={item}
              onToggle={() => state.toggleFilterItem(item)}
            />
          ))}
        </Section>
      )}
      {groupedSettings.map((group, index) => (
        <Section
          // biome-ignore lint/suspicious/noArrayIndexKey: several groups may have no name.
          key={index}
          className="setting-header"
          title={group.group ?? texts.SETTINGS}
          isChecked={areAllSelected(group.settings)}
          onToggle={() => state.toggleSettingGroup(group)}
        >
          {group.settings?.map((setting) => (
            <SettingRow
              key={String(setting.key)}
              setting={setting}
              onToggle={() => state.toggleSetting(group, setting)}
            />
          ))}
        </Section>
      ))}
    </>
  );
});

type SectionProps = {
  className: string;
  title: string;
  /** Everything in the section is selected. */
  isChecked: boolean;
  onToggle: () => void;
  children: ReactNode;
};

function Section({ className, title, isChecked, onToggle, children }: SectionProps) {
  return (
    <section aria-label={title}>
      <Checkbox className={className} checked={isChecked} onChange={onToggle} label={title} />
      {children}
    </section>
  );
}

function WidgetTile({ widget, onToggle }: { widget: ImportWidget; onToggle: () => void }) {
  const { title, widgetType = "", selected = false } = widget;
  const icon = findWidgetIconAddress(widgetType);
  // Images and texts often have no title.
  const name = title || widgetType;
  return (
    <button
      type="button"
      className={classNames("import-widget", selected && "selected")}
      aria-pressed={selected}
      title={name}
      onClick={ignoreSecondClick(onToggle)}
    >
      <svg className={`icon widget-${widgetType}`} aria-hidden="true">
        {icon && <use href={icon} />}
      </svg>
      <span className="import-widget-name">{name}</span>
    </button>
  );
}

function FilterRow({ item, onToggle }: { item: Selectable; onToggle: () => void }) {
  const texts = useEmbeddedTexts();
  const filter = readImportFilter(item) ?? {};
  const { keyDimText = "", members = [], displayText, isExclude } = filter;
  const collectionName = filter.collectionName || filter.collection?.name;
  const names = members.flatMap((member) => member.name ?? []).join(", ");
  const ownName = removeEmphasisTags(filter.name || keyDimText);
  const name = ownName || (names && displayText) || "";
  // The server may put the name before the members, as in "Region: North".
  const membersText = displayText?.replace(`${name}: `, "");
  return (
    <div className="filter-item">
      <Checkbox checked={item.selected === true} onChange={onToggle} label={name} />
      {collectionName && <i>{collectionName}</i>}
      {isExclude && <b>{texts.EXCLUDED}</b>}
      <span className="filter-members">{names || (!collectionName && membersText)}</span>
    </div>
  );
}

function SettingRow({ setting, onToggle }: { setting: ImportSetting; onToggle: () => void }) {
  const texts = useEmbeddedTexts();
  const { key, name = String(key), value, selected = false } = setting;
  const choices = [
    { text: texts.COPY_SETTING, className: "db-settings-copy", isOn: selected },
    { text: texts.DONT_COPY_SETTING, className: "db-settings-dont-copy", isOn: !selected },
  ];
  return (
    <fieldset className="setting-container" aria-label={name}>
      <b>{name}</b>
      <i>{value}</i>
      {choices.map(({ text, className, isOn }) => (
        <button
          key={text}
          type="button"
          className={classNames(className, isOn && "selected")}
          aria-pressed={isOn}
          onClick={() => !isOn && onToggle()}
        >
          {text}
        </button>
      ))}
    </fieldset>
  );
}
