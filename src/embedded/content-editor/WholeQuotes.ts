import { type Command, Extension } from "@tiptap/core";
import { TextSelection } from "@tiptap/pm/state";
import { findWrapping, liftTarget } from "@tiptap/pm/transform";

/** Quotes what is selected, or takes it out of its quote. A list can't begin with one: it is quoted whole. */
const toggleQuote: Command = ({ dispatch, state, tr }) => {
  const { blockquote } = state.schema.nodes;
  // Who has selected all stands outside of all quotes.
  const { $from, $to } = TextSelection.between(tr.selection.$from, tr.selection.$to);
  if (!blockquote) return false;
  const quoted = $from.blockRange($to, ({ type }) => type === blockquote);
  const target = quoted && liftTarget(quoted);
  if (quoted && target != null) {
    if (dispatch) tr.lift(quoted, target);
    return true;
  }
  const range = $from.blockRange(
    $to,
    ({ type }) => type.contentMatch.matchType(blockquote) !== null,
  );
  const wrapping = range && findWrapping(range, blockquote);
  if (wrapping && dispatch) tr.wrap(range, wrapping);
  return Boolean(wrapping);
};

/** For the button and the keys. */
export const WholeQuotes = Extension.create({
  name: "wholeQuotes",
  addCommands: () => ({ toggleBlockquote: () => toggleQuote }),
});
