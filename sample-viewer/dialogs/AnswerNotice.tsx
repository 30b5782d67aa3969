import type { AnswerState } from "./useAnswer.ts";

/** Shows that some answers are still loading, or that a request has failed, with a button to try again. */
export function AnswerNotice({ answers }: { answers: readonly AnswerState[] }) {
  const failed = answers.filter(({ failure }) => failure !== undefined);
  const askAgain = () => {
    for (const answer of failed) answer.retry();
  };
  if (failed[0]) {
    return (
      <p className="viewer-window-failure" role="alert">
        {failed[0].failure}{" "}
        <button type="button" className="viewer-text-button" onClick={askAgain}>
          Try Again
        </button>
      </p>
    );
  }
  const isLoading = answers.some(({ value }) => value === undefined);
  return isLoading && <output className="viewer-hint">{RESOURCES?.LOADING}</output>;
}
