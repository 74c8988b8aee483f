/** The two answers that most operations share. */
export interface Done {
  success: true
  error?: undefined
}

export interface Failed {
  error: string
}
