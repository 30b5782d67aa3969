import { observer } from "mobx-react-lite";
import { Button } from "../../shared/ui/Button.tsx";
import { Choice, SelectedRow } from "../../shared/ui/choices/Choices.tsx";
import { IconButton } from "../../shared/ui/Icon.tsx";
import { LoadingDots } from "../../shared/ui/LoadingDots.tsx";
import { EmptyState } from "../../shared/ui/lists/EmptyState.tsx";
import { Markup } from "../../shared/ui/Markup.tsx";
import { useTexts } from "../../shared/ui/TextsContext.tsx";
import type { Member } from "./MemberList.ts";
import type { MemberPicker } from "./MemberPicker.ts";
import { PinnableMemberChoice } from "./PinnableMemberChoice.tsx";
import { VirtualList } from "./VirtualList.tsx";

type Props = {
  picker: MemberPicker;
  /** The last scroll position of each list. The keys are the arrays of members. */
  scrollTops: WeakMap<object, number>;
};

/** All members, or the results of a search. */
export const AvailableMembers = observer(function AvailableMembers(props: Props) {
  const { list } = props.picker;
  const texts = useTexts();
  if (list.members.length > 0) return <AvailableMemberRows {...props} />;
  if (list.failureMessage !== undefined) return <LoadFailure picker={props.picker} />;
  if (list.isLoading) return null;
  const { IDS_NO_APPLICABLE_ITEMS, MEMBER_SEARCH_NO_RESULTS } = texts;
  const text = list.searchText === "" ? IDS_NO_APPLICABLE_ITEMS : MEMBER_SEARCH_NO_RESULTS;
  return <EmptyState icon="searchg.svg" text={text} />;
});

/** The list may begin with a row for all members, and end with a row that loads more. */
const AvailableMemberRows = observer(function AvailableMemberRows({ picker, scrollTops }: Props) {
  const { allMembersLabel, canPinMembers, list, title } = picker;
  const { hasMore, members, searchText } = list;
  const start = allMembersLabel === undefined || searchText !== "" ? 0 : 1;
  const end = start + members.length;
  const drawRow = (index: number) => {
    if (index === end) return <LoadMoreRow picker={picker} />;
    const member = members[index - start];
    if (!member) return <AllMembersChoice picker={picker} />;
    if (canPinMembers) return <PinnableMemberChoice picker={picker} member={member} />;
    return <MemberChoice picker={picker} member={member} />;
  };
  const count = hasMore ? end + 1 : end;
  return (
    <VirtualList
      label={title}
      itemId="availableMembers"
      count={count}
      source={members}
      scrollTops={scrollTops}
    >
      {drawRow}
    </VirtualList>
  );
});

const AllMembersChoice = observer(function AllMembersChoice({ picker }: { picker: MemberPicker }) {
  const { allMembersLabel = "", selection } = picker;
  const isAll = selection.members.length === 0;
  return <Choice text={allMembersLabel} checked={isAll} onChoose={selection.clear} />;
});

type MemberProps = { picker: MemberPicker; member: Member };

/** A separate component, so that scrolling the list doesn't redraw its visible rows. */
const MemberChoice = observer(function MemberChoice({ picker, member }: MemberProps) {
  const { isSingleChoice, selection, openOrToggleMember, displayNameOf } = picker;
  return (
    <Choice
      text={displayNameOf(member)}
      checked={selection.hostCodes.has(member.hostCode)}
      isSingle={isSingleChoice}
      onChoose={() => openOrToggleMember(member)}
    />
  );
});

export const SelectedMembers = observer(function SelectedMembers({ picker, scrollTops }: Props) {
  const {
    allMembersLabel,
    isReadOnly,
    isSingleChoice,
    list,
    selection,
    displayNameOf,
    title,
    toggleSelected,
  } = picker;
  const { members } = selection;
  const texts = useTexts();
  if (members.length === 0) {
    if (isReadOnly && list.failureMessage !== undefined) return <LoadFailure picker={picker} />;
    return allMembersLabel === undefined ? null : <SelectedRow text={allMembersLabel} />;
  }
  return (
    <VirtualList
      label={title}
      itemId="selectedMembers"
      count={members.length}
      source={members}
      scrollTops={scrollTops}
    >
      {(index) => {
        const member = members[index];
        if (!member) return null;
        const text = displayNameOf(member);
        const label = `${texts.IDS_BTN_REMOVE_R}: ${text}`;
        const remove = (
          <IconButton src="x.svg" label={label} onPress={() => toggleSelected(member)} />
        );
        return <SelectedRow text={text} end={!isReadOnly && !isSingleChoice && remove} />;
      }}
    </VirtualList>
  );
});

const LoadMoreRow = observer(function LoadMoreRow({ picker }: { picker: MemberPicker }) {
  const { failureMessage, isLoading } = picker.list;
  const texts = useTexts();
  return (
    <div className="choice">
      <button type="button" className="choice-target" onClick={() => void picker.loadMore()}>
        {isLoading ? <LoadingDots /> : <span className="choice-text">{texts.MORE_MEMBERS}</span>}
        {failureMessage !== undefined && (
          <span className="member-picker-failure" role="alert">
            <Markup text={failureMessage || texts.IDS_UNEXPECTED_ERROR} />
          </span>
        )}
      </button>
    </div>
  );
});

const LoadFailure = observer(function LoadFailure({ picker }: { picker: MemberPicker }) {
  const texts = useTexts();
  return (
    <EmptyState icon="info.svg" text={picker.list.failureMessage || texts.IDS_UNEXPECTED_ERROR}>
      <Button onPress={() => void picker.retryLoading()}>{texts.IDS_BTN_REFRESH_R}</Button>
    </EmptyState>
  );
});
