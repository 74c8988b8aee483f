/**
 * Announces that the list is missing, and leaves another attempt to `retry`.
 */
export const ListFailed = ({ retry }: { retry(): void }) => (
  <div role="alert" className="skill-message">
    The skills could not be loaded.
    <button type="button" className="ui-button" data-variant="secondary" onClick={retry}>
      Try again
    </button>
  </div>
)
