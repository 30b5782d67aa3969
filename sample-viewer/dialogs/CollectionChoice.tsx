import { isObject, toList } from "../../src/shared/core/json.ts";
import type { Server } from "../Server.ts";
import { type FilterItem, isFilterItem } from "./FilterItem.ts";
import { useAnswer } from "./useAnswer.ts";

type Props = {
  server: Server;
  chosen: readonly FilterItem[];
  onChange: (chosen: readonly FilterItem[]) => void;
  /** Whether it can be chosen with what is chosen already. */
  fits?: (collection: FilterItem) => boolean;
};

/** The saved collections of members, each with a check box. */
export function CollectionChoice({ server, chosen, onChange, fits = () => true }: Props) {
  const all = toList(useAnswer(server, "api/collections")).filter(isObject).filter(isFilterItem);
  const toggle = (collection: FilterItem) =>
    onChange(
      chosen.includes(collection)
        ? chosen.filter((other) => other !== collection)
        : all.filter((other) => other === collection || chosen.includes(other)),
    );
  return (
    <ul className="viewer-choices">
      {all.map((collection) => (
        <li key={String(collection.id)}>
          <label>
            <input
              type="checkbox"
              checked={chosen.includes(collection)}
              disabled={!fits(collection)}
              onChange={() => toggle(collection)}
            />
            {String(collection.name)}
            <small>{String(collection.dimName ?? collection.keyName)}</small>
          </label>
        </li>
      ))}
    </ul>
  );
}
