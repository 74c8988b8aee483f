/** What failed at a model service, and what to do about it. */
export const enFailures = {
  noAddress: '{{service}} has no address yet: enter its API Address in Settings.',
  switchedOff:
    'The provider of {{model}} was switched off or deleted while it worked: choose another model, then write “Go on”.',
  noCredit: 'Your balance at {{service}} is used up: top it up there, or choose another model.',
  limitReached:
    '{{service}} allows you no more of this for now: choose another model, or see there when you may go on.',
  closedRegion:
    '{{service}} does not serve the region that your connection comes from: choose another provider.',
  signInOver: 'Your sign-in to {{service}} is no longer valid: connect it again in Settings.',
  keyUnreadable:
    'Your API key for {{service}} has characters that no key has, such as quotation marks: copy it into Settings again.',
  keyRefused: '{{service}} refused your API key: check it in Settings.',
  proxyFailed:
    'The proxy on the way to {{service}} does not let the request through: check your system’s proxy settings.',
  proxyScripted:
    'The proxy on the way to {{service}} is chosen by a script, which is not run here: name the proxy in the variable HTTPS_PROXY and start anew.',
  wrongClock:
    'The certificate of {{service}} does not count at this time: check the date and time of this computer.',
  intercepted:
    'Something else answers in the place of {{service}}: sign in to this network in your browser, or ask for the certificate of your company to be installed.',
  unknownModel:
    '{{service}} does not know the model {{model}}: choose another model, or check the API Address in Settings.',
  tooLong:
    '{{model}} cannot read so much at once: send less, choose a model with a larger context, or start a new conversation.',
  tooManyRequests: '{{service}} is getting too many requests from you: wait a minute, then try again.',
  outOfOrder: '{{service}} is not working at the moment: try again in a few minutes.',
  requestRefused: '{{service}} refused the request: choose another model, or start a new conversation.',
  noModelServer:
    '{{service}} did not answer as a model does: check the API Address in Settings. It may lack its end, such as /v1.',
  timedOut: '{{service}} did not answer in time: try again.',
  brokeOff: 'The answer from {{service}} broke off: try again.',
  unreachable: '{{service}} cannot be reached: check your connection, and the API Address in Settings.',
  answeredWithoutEnd:
    'The answer from {{service}} grew without end and was stopped: try again, or choose another model.',
  answeredNothing: '{{service}} sent an empty answer: try again, or choose another model.',
}
