import { observer } from "mobx-react-lite";
import { type ReactNode, useState } from "react";
import { Button } from "../../shared/ui/Button.tsx";
import { CheckBox } from "../../shared/ui/fields/CheckBox.tsx";
import { Segments } from "../../shared/ui/fields/Segments.tsx";
import { SearchHeaderView } from "../../shared/ui/headers/SearchHeaderView.tsx";
import { PanelContent, PanelListFooter, PanelTabs } from "../../shared/ui/panel/PanelParts.tsx";
import { useTexts } from "../../shared/ui/TextsContext.tsx";
import { AvailableMembers, SelectedMembers } from "./MemberLists.tsx";
import type { MemberPicker } from "./MemberPicker.ts";
import "./member-picker.css";

type Props = {
  picker: MemberPicker;
  /** Called when the user taps the back icon. By default, the previous page opens. */
  onBack?: (() => void) | undefined;
  /**
   * Shown below the title. If the title is the name of a collection, this is the key or dimension of its
   * members.
   */
  subTitle?: string | undefined;
  /** More buttons, drawn below the list. */
  foot?: ReactNode;
  /** The bar at the bottom of the page. */
  children?: ReactNode;
};

/** A page of a panel on which the user selects members. */
export const MemberPickerView = observer(function MemberPickerView(props: Props) {
  const { picker, onBack, subTitle, foot, children } = props;
  const { header, isReadOnly, list, selection, tab, title } = picker;
  const texts = useTexts();
  // The keys are the arrays of members, so each tab has its own scroll position. When the members change, the
  // list starts at the top again.
  const [scrollTops] = useState(() => new WeakMap<object, number>());
  const isEmpty = (tab === "available" ? list : selection).members.length === 0;
  const isSearchResult = tab === "available" && list.searchText !== "";
  const hasNoResults =
    isSearchResult && isEmpty && !list.isLoading && list.failureMessage === undefined;
  return (
    <>
      <SearchHeaderView header={header} subTitle={subTitle} onBack={onBack} />
      <PanelTabs count={picker.selectedLabel}>
        <Segments
          isFullWidth
          label={title}
          segments={[
            { value: "available", text: texts.AVAILABLE, isDisabled: isReadOnly },
            { value: "selected", text: picker.selectedLabel },
          ]}
          value={tab}
          onChange={picker.showTab}
        />
      </PanelTabs>
      <span className="unseen" role="status">
        {hasNoResults && texts.MEMBER_SEARCH_NO_RESULTS}
      </span>
      <PanelContent key={tab} className="member-picker-list" isLoading={list.isLoading && isEmpty}>
        {tab === "available" ? (
          <AvailableMembers picker={picker} scrollTops={scrollTops} />
        ) : (
          <SelectedMembers picker={picker} scrollTops={scrollTops} />
        )}
      </PanelContent>
      <Foot picker={picker}>{foot}</Foot>
      {children}
    </>
  );
});

const Foot = observer(function Foot(props: { picker: MemberPicker; children: ReactNode }) {
  const { picker, children } = props;
  const { canClearSelection, canChangeExclusion, isExcluded, selection } = picker;
  const texts = useTexts();
  if (!children && !canClearSelection && isExcluded === undefined) return null;
  return (
    <PanelListFooter>
      {children}
      {canClearSelection && (
        <Button kind="text" data-item-id="clearSelectedBtn" onPress={selection.clear}>
          {texts.IDS_BTN_CLEAR_SELECTED}
        </Button>
      )}
      {isExcluded !== undefined && (
        <CheckBox
          className="member-picker-exclude"
          data-item-id="excludeCheckedMembers"
          disabled={!canChangeExclusion}
          checked={isExcluded}
          onChange={picker.setExcluded}
        >
          {texts.EXCLUDE}
        </CheckBox>
      )}
    </PanelListFooter>
  );
});
