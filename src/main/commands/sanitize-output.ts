const SAMPLE = 256
const REPLACEMENT = 0xfffd
/**
 * Control characters that stand in texts. Colours begin with the last one; with the first one, manual pages print bold
 * letters twice.
 */
const CONTROLS = ['\b', '\t', '\n', '\r', '\u001b'].map((control) => control.charCodeAt(0))

/** The first characters of an output, or a notice in place of one that is no text. */
export function sanitizeOutput(text: string, limit: number, bytes: number): string {
  const sample = text.slice(0, Math.min(SAMPLE, limit))
  let unprintable = 0
  for (let index = 0; index < sample.length; index++) {
    const code = sample.charCodeAt(index)
    if (code === REPLACEMENT || (code < 32 && !CONTROLS.includes(code))) unprintable++
  }
  if (unprintable > sample.length * 0.1) {
    return `[Binary or non-text output, ${bytes} bytes — content omitted]`
  }
  // The cut may go through the middle of an emoji, and model servers refuse half a character.
  return text.slice(0, limit).toWellFormed()
}
