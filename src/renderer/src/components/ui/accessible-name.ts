/**
 * A control that belongs beside a label takes its name from there: `Field` hands it over. Without a label on
 * the screen the name is given directly.
 */
export type Named =
  | { 'aria-labelledby': string; 'aria-label'?: undefined }
  | { 'aria-label': string; 'aria-labelledby'?: undefined }
