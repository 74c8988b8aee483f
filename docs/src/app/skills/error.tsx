'use client'

/** The server itself cannot read its catalogue; the list says the same when only its own request fails. */
export default function SkillsError() {
  return (
    <div role="alert" className="skill-message">
      The skills could not be loaded.
      <button type="button" className="ui-button" data-variant="secondary" onClick={() => location.reload()}>
        Try again
      </button>
    </div>
  )
}
