import { isObject, type JsonObject, toList } from "../../../src/shared/core/json.ts";
import type { ServerConnection } from "../../ServerConnection.ts";
import { AnswerNotice } from "../AnswerNotice.tsx";
import { useAnswer } from "../useAnswer.ts";
import { type FilterItem, isFilterItem } from "./FilterItem.ts";

type Props = {
  server: ServerConnection;
  selected: readonly FilterItem[];
  onChange: (chosen: readonly FilterItem[]) => void;
  /** Whether the collection can be combined with the selected ones. */
  isSelectable?: (collection: FilterItem) => boolean;
};

/** The saved collections of members, each with a check box. */
export function CollectionChoice({ server, selected, onChange, isSelectable = () => true }: Props) {
  const answer = useAnswer(server, "api/collections");
  const all = toList(answer.value).filter(isObject).filter(isFilterItem);
  const toggle = (collection: FilterItem) =>
    onChange(
      selected.includes(collection)
        ? selected.filter((other) => other !== collection)
        : all.filter((other) => other === collection || selected.includes(other)),
    );
  return (
    <>
      <NamedChoices
        all={all}
        isSelected={(collection) => selected.includes(collection)}
        isDisabled={(collection) => !isSelectable(collection)}
        onToggle={toggle}
      />
      <AnswerNotice answers={[answer]} />
    </>
  );
}

type ChoicesProps<Choice> = {
  all: readonly Choice[];
  isSelected: (choice: Choice) => boolean;
  isDisabled?: (choice: Choice) => boolean;
  onToggle: (choice: Choice) => void;
};

/** A list of items, such as collections, with their dimensions. Each has a check box. */
export function NamedChoices<Choice extends JsonObject>(props: ChoicesProps<Choice>) {
  const { all, isSelected, isDisabled = () => false, onToggle } = props;
  return (
    <ul className="viewer-choices">
      {all.map((choice) => (
        <li key={`${choice.type} ${choice.id}`}>
          <label>
            <input
              type="checkbox"
              checked={isSelected(choice)}
              disabled={isDisabled(choice)}
              onChange={() => onToggle(choice)}
            />
            {String(choice.name)}
            <small>{String(choice.dimName ?? choice.keyName)}</small>
          </label>
        </li>
      ))}
    </ul>
  );
}
