import { observer } from "mobx-react-lite";
import { Button } from "../../shared/ui/Button.tsx";
import { Choice, ChosenRow } from "../../shared/ui/choices/Choices.tsx";
import { IconButton } from "../../shared/ui/Icon.tsx";
import { LoadingDots } from "../../shared/ui/LoadingDots.tsx";
import { EmptyState } from "../../shared/ui/lists/EmptyState.tsx";
import { Markup } from "../../shared/ui/Markup.tsx";
import { useTexts } from "../../shared/ui/TextsContext.tsx";
import type { Member } from "./MemberList.ts";
import type { MemberPicker } from "./MemberPicker.ts";
import { PinChoice } from "./PinChoice.tsx";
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
  if (list.members.length > 0) return <Members {...props} />;
  if (list.failure !== undefined) return <Failure picker={props.picker} />;
  if (list.isLoading) return null;
  const { IDS_NO_APPLICABLE_ITEMS, MEMBER_SEARCH_NO_RESULTS } = texts;
  const text = list.text === "" ? IDS_NO_APPLICABLE_ITEMS : MEMBER_SEARCH_NO_RESULTS;
  return <EmptyState icon="searchg.svg" text={text} />;
});

/** The list may begin with a row for all members, and end with a row that loads more. */
const Members = observer(function Members({ picker, scrollTops }: Props) {
  const { allName, hasPins, list, title } = picker;
  const { hasMore, members, text } = list;
  const start = allName === undefined || text !== "" ? 0 : 1;
  const end = start + members.length;
  const drawRow = (index: number) => {
    if (index === end) return <More picker={picker} />;
    const member = members[index - start];
    if (!member) return <AllChoice picker={picker} />;
    if (hasPins) return <PinChoice picker={picker} member={member} />;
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

const AllChoice = observer(function AllChoice({ picker }: { picker: MemberPicker }) {
  const { allName = "", selection } = picker;
  const isAll = selection.members.length === 0;
  return <Choice text={allName} checked={isAll} onChoose={selection.clear} />;
});

type MemberProps = { picker: MemberPicker; member: Member };

/** A separate component, so that scrolling the list doesn't redraw its visible rows. */
const MemberChoice = observer(function MemberChoice({ picker, member }: MemberProps) {
  const { isSingle, selection, tap, textOf } = picker;
  return (
    <Choice
      text={textOf(member)}
      checked={selection.hostCodes.has(member.hostCode)}
      isSingle={isSingle}
      onChoose={() => tap(member)}
    />
  );
});

export const SelectedMembers = observer(function SelectedMembers({ picker, scrollTops }: Props) {
  const { allName, isReadOnly, isSingle, list, selection, textOf, title, toggle } = picker;
  const { members } = selection;
  const texts = useTexts();
  if (members.length === 0) {
    if (isReadOnly && list.failure !== undefined) return <Failure picker={picker} />;
    return allName === undefined ? null : <ChosenRow text={allName} />;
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
        const text = textOf(member);
        const label = `${texts.IDS_BTN_REMOVE_R}: ${text}`;
        const remove = <IconButton src="x.svg" label={label} onPress={() => toggle(member)} />;
        return <ChosenRow text={text} end={!isReadOnly && !isSingle && remove} />;
      }}
    </VirtualList>
  );
});

const More = observer(function More({ picker }: { picker: MemberPicker }) {
  const { failure, isLoading } = picker.list;
  const texts = useTexts();
  return (
    <div className="choice">
      <button type="button" className="choice-target" onClick={() => void picker.loadMore()}>
        {isLoading ? <LoadingDots /> : <span className="choice-text">{texts.MORE_MEMBERS}</span>}
        {failure !== undefined && (
          <span className="member-picker-failure" role="alert">
            <Markup text={failure || texts.IDS_UNEXPECTED_ERROR} />
          </span>
        )}
      </button>
    </div>
  );
});

const Failure = observer(function Failure({ picker }: { picker: MemberPicker }) {
  const texts = useTexts();
  return (
    <EmptyState icon="info.svg" text={picker.list.failure || texts.IDS_UNEXPECTED_ERROR}>
      <Button onPress={() => void picker.retry()}>{texts.IDS_BTN_REFRESH_R}</Button>
    </EmptyState>
  );
});
